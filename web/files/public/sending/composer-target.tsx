/** Lets a part of the page find the composer that is open in it, for files that were made beside it. */
import { type ReactNode, useContext, useEffect, useEffectEvent, useState } from 'react';
import { type Composer, ComposerSlot, newSlot } from '../../composer-slot.ts';
import { ViewerPlace } from '../viewer-place.tsx';

/**
 * Around the messages and the composer that belong together. The innermost one counts: what was drawn on a picture of the
 * team's discussion must not come into the e-mail to the customer that is written beside it.
 */
export function ComposerTargetProvider({ children }: { children: ReactNode }) {
  const [slot] = useState(newSlot);
  return (
    <ComposerSlot value={slot}>
      <ViewerPlace>{children}</ViewerPlace>
    </ComposerSlot>
  );
}

/** For the composer: as long as it is shown, it takes the files. */
export function useComposerTarget(add: Composer['add'], focus: Composer['focus']): void {
  const slot = useContext(ComposerSlot);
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
