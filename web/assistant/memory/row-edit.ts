import { useState } from 'react';
import { unsentKeys, unsentStore } from '#web/foundation/device/unsent.ts';
import { useMe } from '#web/foundation/me.tsx';
import { createStore, useStore } from '#web/foundation/store.ts';

/** Rises with each row that nobody is changing any more. */
const ended = createStore(0);

/**
 * Whether a row is being changed, and into what. The device knows until it is saved, so whoever looks at another tab in between
 * goes on where they were. `row` names it; `start`: as it stands now.
 */
export function useRowEdit<Fields extends object>(row: string, start: Fields) {
  const writer = useMe().me.membership?.id ?? '';
  const store = unsentStore<{ fields: Fields | null }>(`memory.${row}.${writer}`, { fields: null });
  const { fields } = useStore(store);
  /** The button or the field that takes the focus: only after a press here. */
  const [focus, setFocus] = useState<'field' | 'button' | null>(null);
  return {
    fields,
    focus,
    begin: () => {
      setFocus('field');
      store.set({ fields: start });
    },
    change: (change: Partial<Fields>) =>
      store.set((now) => ({ fields: { ...start, ...now.fields, ...change } })),
    end: () => {
      setFocus('button');
      store.set({ fields: null });
      ended.set((count) => count + 1);
    },
  };
}

/** The rows of a kind that the person is changing: their ids. Some may have gone elsewhere since. */
export function useRowsInEdit(kind: string): string[] {
  useStore(ended);
  const writer = useMe().me.membership?.id ?? '';
  const [begin, end] = [`memory.${kind}.`, `.${writer}`];
  return unsentKeys(begin).flatMap((key) => (key.endsWith(end) ? key.slice(begin.length, -end.length) : []));
}
