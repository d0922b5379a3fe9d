/*
 * Stacks the messages about the call above one another, each shown by its own condition, so
 * several can stand there at once. Most only inform; the one for held-back audio and the banner
 * for sound problems also offer buttons that act through `calls`. Time left alone is counted in a
 * component of its own, so its ticking redraws only that line.
 */
import { Volume2, X } from 'lucide-react';
import type { Call } from '#shared/records/calls.ts';
import type { CallState, SoundProblem } from '#web/foundation/call-state.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { ListenerStatus } from '#web/meetings/public/listening.ts';
import { calls } from '../store/calls.ts';
import style from './call-notes.module.css';
import { useCountdown } from './clocks.ts';

/**
 * In milliseconds, to be added to a parsed date: two minutes.
 */
const ALONE_MS = 120_000;

type CallNotesProps = {
  call: Call;
  state: CallState;
  /** How this device listens for Sibbo, where it does. */
  listener: ListenerStatus | null;
};

/** What there is to know of the call right now. */
export function CallNotes({ call, state, listener }: CallNotesProps) {
  const { sound, people, audioBlocked, screenOn } = state;
  // Both have to agree: the call has a time since when it is alone, and this device sees nobody
  // but itself. An empty list of people passes the second test too.
  const isAlone = call.aloneSince !== null && people.every(({ isLocal }) => isLocal);
  return (
    <div className={style.notes}>
      {listener === 'listening' && (
        <p role="status" className={style.alone}>
          {translate('Sibbo is listening through this device. Keep Halvo Varno open until the call ends.')}
        </p>
      )}
      {listener === 'failed' && (
        <Notice kind="error">
          {translate('Sibbo could not listen on this device. Remove Sibbo and add it again.')}
        </Notice>
      )}
      {screenOn && calls.canShareNative() && (
        <p role="status" className={style.alone}>
          {translate('You are sharing your screen')}
        </p>
      )}
      <SoundProblemBanner sound={sound} />
      {!call.live && !call.liveAvailable && (
        <Notice kind="warn">{translate("Sound and video aren't available on this server.")}</Notice>
      )}
      {isAlone && <AloneNote since={call.aloneSince ?? ''} />}
      {audioBlocked && (
        <Button
          icon={<Volume2 />}
          title={translate("This browser holds back the call's sound until you tap")}
          onClick={() => void calls.startAudio()}
        >
          {translate('Tap to hear the call')}
        </Button>
      )}
    </div>
  );
}

function AloneNote({ since }: { since: string }) {
  // Counts from the call's own time, not from when the note appeared. Alone since 12:00:00 means
  // an end at 12:02:00, so a note first shown at 12:00:30 starts at a minute and a half.
  const endsIn = useCountdown(Date.parse(since) + ALONE_MS);
  return (
    <p role="status" className={style.alone}>
      {translate("You're the only one here. This call ends in {endsIn} unless someone joins.", { endsIn })}
    </p>
  );
}

/**
 * Each flag tells whether that direction works. Only `heard` set: the others can't hear the
 * person. `sent` set: the person can't hear them. Neither: no sound either way.
 */
function soundProblemText({ sent, heard }: SoundProblem): string {
  if (!sent && heard) return translate("The others can't hear you.");
  return sent ? translate("You can't hear the others.") : translate('No sound is getting through.');
}

/**
 * While reconnecting there is nothing for the person to do, so that stage has no buttons. Any
 * other stage is shown as an error with advice, a retry and a way to close it.
 */
export function SoundProblemBanner({ sound }: { sound: SoundProblem | null }) {
  if (!sound) return null;
  if (sound.stage === 'reconnecting') {
    return (
      <Notice kind="warn">
        {soundProblemText(sound)} {translate('Reconnecting…')}
      </Notice>
    );
  }
  return (
    <Notice kind="error">
      <p>
        <b>{soundProblemText(sound)}</b>{' '}
        {translate(
          'Try Wi-Fi or mobile data instead, or check that a Bluetooth headset or car is not taking the sound.',
        )}
      </p>
      <div className={style.actions}>
        <Button variant="secondary" size="sm" onClick={() => void calls.retrySound()}>
          {translate('Try again')}
        </Button>
        <IconButton size="sm" label={translate('Close')} icon={<X />} onClick={calls.dismissSound} />
      </div>
    </Notice>
  );
}
