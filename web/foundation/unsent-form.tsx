import { useState } from 'react';
import { newClientKey } from './client-key.ts';
import { unsentStore } from './device/unsent.ts';
import text from './look/text.module.css';
import { useMe } from './me.tsx';
import { useStore } from './store.ts';
import { translate } from './words.ts';

/**
 * What somebody fills in on a sheet. The device keeps it until it is sent, so it is there again when the sheet was closed
 * in between. `place` names the sheet and all that it was opened with; `start` follows from that alone.
 *
 * `clientKey` makes a second attempt the same post, when the answer to the first was lost, also after the sheet was closed
 * in between. Other words are another post.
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
  const keys = unsentStore(`key.${keptAs}`, { ofChanged: '' });
  const { ofChanged } = useStore(keys);
  const [ofStart, setOfStart] = useState(newClientKey);
  return {
    form,
    change: (change: Partial<Form>) => {
      keys.set({ ofChanged: newClientKey() });
      store.set((written) => ({ ...written, ...change }));
    },
    clientKey: ofChanged || ofStart,
    /** Once it was sent, or to begin again. */
    clear: () => {
      setOfStart(newClientKey());
      keys.set({ ofChanged: '' });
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
