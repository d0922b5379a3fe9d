/*
 * Shows who speaks in the current voice note and how far it is, with buttons to pause, stop and
 * change the speed. All of it comes from the nowPlaying store of the registry, so the bar needs
 * only the id of its conversation and keeps no state. The buttons call the note's own methods, and
 * the bar follows when the store changes.
 */
import { Pause, Play, X } from 'lucide-react';
import type { Conversation } from '#shared/records/chat.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { voiceNoteRegistry } from '../public/voice-note-registry.ts';
import { voiceTimeText } from './times.ts';
import style from './voice-note.module.css';
import { VoiceSpeedButton } from './voice-speed-button.tsx';

/** Stands above a conversation while one of its voice notes plays, which may be far from what is in sight. */
export function NowPlayingBar({ conversation }: { conversation: Pick<Conversation, 'id'> }) {
  const now = useStore(voiceNoteRegistry.nowPlaying);
  // A note without an owner matches no conversation and shows no bar. A paused one keeps its bar
  // for as long as the store holds it.
  if (!now || now.note.owner?.conversationId !== conversation.id) return null;
  const { note, author, isPlaying, time, duration } = now;
  return (
    <section aria-label={translate('Voice note playing')} className={style.now}>
      <IconButton
        size="sm"
        label={isPlaying ? translate('Pause') : translate('Play')}
        icon={isPlaying ? <Pause /> : <Play />}
        onClick={isPlaying ? note.pause : note.play}
      />
      <span className={text.clip}>
        <b dir="auto">{author}</b> · {translate('voice note')}
      </span>
      <span className={style.time}>
        {voiceTimeText(time)} / {voiceTimeText(duration)}
      </span>
      <VoiceSpeedButton />
      <IconButton size="sm" label={translate('Stop')} icon={<X />} onClick={note.stop} />
    </section>
  );
}
