import { useState } from 'react';
import { newClientKey } from './client-key.ts';
import text from './look/text.module.css';
import { useMe } from './me.tsx';
import { useStore } from './store.ts';
import { unsentStore } from './unsent.ts';
import { translate } from './words.ts';

type Kept<Form> = { written?: Form | undefined };
const NOTHING = {};

/**
 * What somebody fills in on a sheet. The device keeps it until it is sent, so it is there again when the sheet was closed
 * in between. `place` names the sheet and where it was opened; `start` is what it begins with.
 *
 * `clientKey` makes a second attempt the same post, when the answer to the first was lost. Other words are another post.
 */
export function useUnsentForm<Form extends object>(place: string, start: () => Form) {
  const writer = useMe().me.membership?.id ?? '';
  const store = unsentStore<Kept<Form>>(`${place}.${writer}`, NOTHING);
  const [first] = useState(start);
  const [wasWritten, setWasWritten] = useState(() => store.get().written !== undefined);
  const [clientKey, setClientKey] = useState(newClientKey);
  const { written } = useStore(store);
  return {
    form: written ?? first,
    change: (change: Partial<Form>) => {
      setClientKey(newClientKey());
      store.set((kept) => ({ written: { ...(kept.written ?? first), ...change } }));
    },
    clientKey,
    /** Once it was sent, or to begin again. */
    clear: () => {
      setWasWritten(false);
      store.set(NOTHING);
    },
    /** It was begun when the sheet was open before. */
    wasWritten: wasWritten && written !== undefined,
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
