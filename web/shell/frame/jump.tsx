import { useEffect, useEffectEvent, useState } from 'react';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { JumpDialog } from '#web/work/frame.tsx';
import { FramePart } from './frame-part.tsx';

declare global {
  interface WindowEventMap {
    'varno:jump': Event;
  }
}

/** Opens the dialog that leads anywhere by a few letters. */
export function openJumpPalette(): void {
  window.dispatchEvent(new Event('varno:jump'));
}

/** Holds that dialog, which Ctrl+K and Cmd+K open too. */
export function Jump() {
  const isDrawn = useFirstDrawn();
  const [asked, setAsked] = useState(0);
  useEffect(() => {
    const open = () => setAsked((times) => times + 1);
    const openByKey = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'k') return;
      event.preventDefault();
      open();
    };
    window.addEventListener('keydown', openByKey);
    window.addEventListener('varno:jump', open);
    return () => {
      window.removeEventListener('keydown', openByKey);
      window.removeEventListener('varno:jump', open);
    };
  }, []);
  const isAsked = asked > 0;
  const typedAhead = useTypedAhead(isAsked, () => setAsked(0));
  return (
    (isDrawn || isAsked) && (
      <FramePart asked={asked} onMissing={() => setAsked(0)}>
        <JumpDialog open={asked} typedAhead={typedAhead} onClose={() => setAsked(0)} />
      </FramePart>
    )
  );
}

/**
 * What somebody types while the dialog they asked for is still on its way. It is meant for its box: on the page below, the
 * same letters may be keys that do something.
 */
function useTypedAhead(isAsked: boolean, onEscape: () => void): string {
  const [typed, setTyped] = useState('');
  const escape = useEffectEvent(onEscape);
  useEffect(() => {
    if (!isAsked) return undefined;
    const keep = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey } = event;
      const isInDialog = target instanceof Element && target.closest('dialog') !== null;
      if (isInDialog || ctrlKey || metaKey) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (key === 'Escape') escape();
      else if (key === 'Backspace') setTyped((before) => before.slice(0, -1));
      else if (key.length === 1) setTyped((before) => before + key);
    };
    window.addEventListener('keydown', keep, { capture: true });
    return () => {
      window.removeEventListener('keydown', keep, { capture: true });
      setTyped('');
    };
  }, [isAsked]);
  return typed;
}
