/** Lets a part of the page find the composer that is open in it, for files that were made beside it. */
import { createContext, type ReactNode, useContext, useEffect, useEffectEvent, useState } from 'react';
import { createStore, type Store } from '#web/foundation/store.ts';

type Composer = {
  /** Answers whether it took them: it may be full, or take none. */
  add: (files: File[]) => boolean;
  focus: () => void;
};
const newSlot = () => createStore<Composer | null>(null);

const Context = createContext<Store<Composer | null> | null>(null);

/**
 * Around the messages and the composer that belong together. The innermost one counts: what was drawn on a picture of the
 * team's discussion must not come into the e-mail to the customer that is written beside it.
 */
export function ComposerTargetProvider({ children }: { children: ReactNode }) {
  const [slot] = useState(newSlot);
  return <Context value={slot}>{children}</Context>;
}

/** For the composer: as long as it is shown, it takes the files. */
export function useComposerTarget(add: Composer['add'], focus: Composer['focus']): void {
  const slot = useContext(Context);
  const takeFiles = useEffectEvent(add);
  const takeFocus = useEffectEvent(focus);
  useEffect(() => {
    if (!slot) return undefined;
    const composer: Composer = { add: (files) => takeFiles(files), focus: () => takeFocus() };
    slot.set(composer);
    // By then another composer may have come, which stays.
    return () => slot.set((now) => (now === composer ? null : now));
  }, [slot]);
}

/** Tells which composer takes files now. */
export function useTargetComposer(): () => Composer | null {
  const slot = useContext(Context);
  return () => slot?.get() ?? null;
}
