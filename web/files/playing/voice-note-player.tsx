/*
 * Shows one voice note with its play button, wave, time, speed and transcript. The sound object
 * holds the playing state in a store; the player and its wave both read that store and send
 * presses, drags and keys back to the sound, so neither keeps a position of its own. The sound has
 * to be attached to the element on the page, which an effect does after the first render.
 */
import { Pause, Play } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useContext, useEffect, useRef, useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { useStore } from '#web/foundation/store.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { VoiceNoteOwnerContext } from '../public/voice-note-owner.ts';
import { useIsHeard } from '../public/voice-note-registry.ts';
import { fractionAt, voiceTimeText } from './times.ts';
import style from './voice-note.module.css';
import { createVoiceSound, type VoiceSound } from './voice-sound.ts';
import { VoiceSpeedButton } from './voice-speed-button.tsx';
import { VoiceTranscript } from './voice-transcript.tsx';

/** A voice note or sound that plays in its place under a message. */
export function VoiceNotePlayer({ file }: { file: FileInfo }) {
  const owner = useContext(VoiceNoteOwnerContext);
  const toast = useToast();
  const place = useRef<HTMLDivElement>(null);
  // The initialiser's result is kept as long as this component stays mounted, so a later `file` or
  // `owner` in the props does not reach the sound. A different file needs a new player, for
  // example through a key.
  const [sound] = useState(() =>
    createVoiceSound(file, owner, () => toast(translate('The voice note could not be played.'), 'error')),
  );
  const { isLoading, isPlaying, hasStarted, position, length } = useStore(sound.state);
  // One's own note counts as heard from the start. Without an owner only the registry decides.
  const isHeard = useIsHeard(file.id) || Boolean(owner?.mine);
  // What attach returns goes back to React as the cleanup, so unmounting unregisters the note and
  // pauses its sound.
  useEffect(() => (place.current ? sound.attach(place.current) : undefined), [sound]);

  const playLabel = owner
    ? translate('Play voice note from {name}', { name: owner.author })
    : translate('Play {name}', { name: file.name });
  // The total length before the start, the position from then on. Before the start an unknown
  // length shows no time at all.
  const shownTime = hasStarted ? position : length;
  return (
    <>
      <div ref={place} className={style.player}>
        <button
          type="button"
          aria-label={isPlaying ? translate('Pause voice note') : playLabel}
          className={style.play}
          onClick={isPlaying ? sound.note.pause : sound.note.play}
        >
          {isLoading ? <Spinner /> : isPlaying ? <Pause /> : <Play />}
        </button>
        <Wave sound={sound} />
        <span className={style.time}>
          {(hasStarted || length > 0) && voiceTimeText(shownTime)}
          {!isHeard && (
            <i title={translate('Not heard yet')} role="img" aria-label={translate('Not heard yet')} />
          )}
        </span>
        <VoiceSpeedButton />
      </div>
      <VoiceTranscript file={file} />
    </>
  );
}

/** How loud it is along its length, and where one is in it. */
function Wave({ sound }: { sound: VoiceSound }) {
  const { bars, position, length } = useStore(sound.state);
  const [isHeld, setHeld] = useState(false);
  // An unknown length is 0 and would divide by zero, so the share stays 0 then. Position 15 of 60
  // seconds gives 0.25; the cap covers a position slightly past the reported length.
  const share = length > 0 ? Math.min(1, position / length) : 0;
  const seekTo = ({ currentTarget, clientX }: PointerEvent) =>
    void sound.seekPart(fractionAt(currentTarget, clientX));

  function onKeyDown(event: KeyboardEvent) {
    // Goals are in seconds and may lie outside the note: at position 2, ArrowLeft gives -3, which
    // the sound's seek brings back to 0. End has a goal only when the length is known.
    const goals: Record<string, number> = {
      ArrowRight: position + 5,
      ArrowUp: position + 5,
      ArrowLeft: position - 5,
      ArrowDown: position - 5,
      Home: 0,
      ...(length > 0 && { End: length }),
    };
    const goal = goals[event.key];
    // Compared with undefined because Home's goal is 0. Other keys return before preventDefault,
    // so Tab still moves the focus.
    if (goal === undefined) return;
    event.preventDefault();
    void sound.seek(goal);
  }
  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label={translate('Position in the voice note')}
      aria-valuemin={0}
      aria-valuemax={Math.round(length)}
      aria-valuenow={Math.round(position)}
      aria-valuetext={translate('{now} of {total}', {
        now: voiceTimeText(position),
        total: voiceTimeText(length),
      })}
      className={style.wave}
      onPointerDown={(event) => {
        // Capture keeps the moves coming to the wave when the pointer slips off it, so a drag goes
        // on and is still measured against the same element.
        event.currentTarget.setPointerCapture(event.pointerId);
        setHeld(true);
        seekTo(event);
      }}
      onPointerMove={(event) => isHeld && seekTo(event)}
      onPointerUp={() => setHeld(false)}
      onPointerCancel={() => setHeld(false)}
      onKeyDown={onKeyDown}
    >
      <Bars bars={bars} />
      <div className={style.played} style={{ ['--share' as string]: share }}>
        <Bars bars={bars} />
      </div>
    </div>
  );
}

/**
 * The wave draws this twice with the same bars, once as the base and once inside the played layer,
 * so both must come out alike. A bar of 0.08 becomes a height of 8%.
 */
function Bars({ bars }: { bars: readonly number[] }) {
  return (
    <span className={style.bars}>
      {bars.map((bar, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- bars have nothing but their place
        <i key={index} style={{ blockSize: `${bar * 100}%` }} />
      ))}
    </span>
  );
}
