import { useState } from 'react';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';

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
    },
  };
}
