/*
 * Draws a button that shows the speed held by the registry and asks the registry to change it on a
 * press; it keeps no speed itself, and any speed but 1 gets an extra class.
 */
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { useVoiceSpeed, voiceNoteRegistry } from '../public/voice-note-registry.ts';
import style from './voice-note.module.css';

/** How fast all voice notes play. */
export function VoiceSpeedButton() {
  const speed = useVoiceSpeed();
  return (
    <button
      type="button"
      aria-label={translate('Playback speed {n} times. Change speed', { n: speed })}
      className={classes(style.speed, speed !== 1 && style.changed)}
      onClick={voiceNoteRegistry.changeSpeed}
    >
      {speed}×
    </button>
  );
}
