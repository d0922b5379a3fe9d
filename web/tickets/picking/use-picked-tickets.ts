import { useEffect, useMemo, useState } from 'react';

export type Picked = ReadonlySet<string>;

export type Picking = {
  /** The ids; null while nothing is being picked. */
  picked: Picked | null;
  /** Never another object, so that rows which have it are not drawn anew. */
  actions: {
    start: () => void;
    stop: () => void;
    /** Picks a ticket or lets it go; the first one starts the picking. */
    toggle: (id: string) => void;
    replace: (ids: readonly string[]) => void;
  };
};

/** Which tickets of a list are picked, to be changed together. Another `key` is another list, where nothing is. */
export function usePickedTickets(key: string): Picking {
  const [state, setState] = useState<{ key: string; picked: Picked } | null>(null);
  if (state && state.key !== key) setState(null);
  const actions = useMemo(
    () => ({
      start: () => setState({ key, picked: new Set() }),
      stop: () => setState(null),
      toggle: (id: string) =>
        setState((old) => {
          const picked = new Set(old?.picked);
          if (!picked.delete(id)) picked.add(id);
          return { key, picked };
        }),
      replace: (ids: readonly string[]) => setState({ key, picked: new Set(ids) }),
    }),
    [key],
  );
  const isPicking = state !== null;
  useEffect(() => {
    if (!isPicking) return undefined;
    const page = document.documentElement;
    // The assistant's button would lie over the last rows.
    page.toggleAttribute('data-picking', true);
    const onKeyDown = (event: KeyboardEvent) => {
      // An open dialog or menu is what the person wants to leave first.
      const isTaken = event.defaultPrevented || document.querySelector('dialog[open], [role="menu"]');
      if (event.key === 'Escape' && !isTaken) actions.stop();
    };
    addEventListener('keydown', onKeyDown);
    return () => {
      page.removeAttribute('data-picking');
      removeEventListener('keydown', onKeyDown);
    };
  }, [isPicking, actions]);
  return { picked: state?.picked ?? null, actions };
}
