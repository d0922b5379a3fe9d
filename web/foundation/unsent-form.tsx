import { useEffect, useEffectEvent, useState } from 'react';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { unsentStore } from './device/unsent.ts';
import text from './look/text.module.css';
import { useMe } from './me.tsx';
import { forgetOldAttempts, keptAttempts, NO_ATTEMPTS, sendOnce } from './send-once.ts';
import { useStore } from './store.ts';
import { translate } from './words.ts';

/**
 * What somebody fills in on a sheet. The device keeps it until it is sent, so it is there again when the sheet was closed
 * in between. `place` names the sheet and all that it was opened with; `start` follows from that alone.
 *
 * An answer can come when they are back and have written on: it clears the form only while that still holds what was sent
 * (`if (store.get() === submitted) clear()`).
 */
export function useUnsentForm<Form extends object>(place: string, start: Form) {
  const writer = useMe().me.membership?.id ?? '';
  const keptAs = `${place}.${writer}`;
  const store = unsentStore(keptAs, start);
  const form = useStore(store);
  const isStart = JSON.stringify(form) === JSON.stringify(start);
  const [wasWritten, setWasWritten] = useState(!isStart);
  // What is written after that is new.
  if (wasWritten && isStart) setWasWritten(false);
  const attempts = keptAttempts(keptAs);
  // Whoever opens it later with the same words wants the same once more.
  const begin = useEffectEvent((opened: typeof attempts) => isStart && forgetOldAttempts(opened));
  useEffect(() => void begin(attempts), [attempts]);
  return {
    form,
    change: (change: Partial<Form>) => {
      // A form that is always there is never opened.
      if (isStart) forgetOldAttempts(attempts);
      store.set((written) => ({ ...written, ...change }));
    },
    /** Sends what becomes of the form: one thing, also when the answer was lost and the sheet was closed in between. */
    sendOnce: <Made extends object, Answer>(made: Made, send: (request: Made & Attempt) => Promise<Answer>) =>
      sendOnce(attempts, made, send),
    /** Once it was sent, or to begin again. */
    clear: () => {
      attempts.set(NO_ATTEMPTS);
      store.set(start);
    },
    /** It was begun when the sheet was open before. */
    wasWritten,
    /** For what is kept beside it, such as files. */
    store,
    keptAs,
  };
}

/** Tells why a sheet that was just opened is filled in. */
export const BegunEarlier = ({ onAfresh }: { onAfresh: () => void }) => (
  <p className={text.small}>
    {translate('You began this earlier.')}{' '}
    <button type="button" className={text.link} onClick={onAfresh}>
      {translate('Start afresh')}
    </button>
  </p>
);

/** What was typed behind a command may be longer than a field takes: all of it is there, and its writer shortens it. */
export const tooLong = (words: string, most: number): string | undefined =>
  words.trim().length > most ? translate('At most {n} characters.', { n: most }) : undefined;
