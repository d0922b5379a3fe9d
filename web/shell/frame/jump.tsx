import { useEffect, useState } from 'react';
import { parts } from '../features.ts';
import { useFirstDrawn } from './use-first-drawn.ts';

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
  const { JumpDialog } = parts;
  const isDrawn = useFirstDrawn();
  const [asked, setAsked] = useState(0);
  useEffect(() => {
    if (!JumpDialog) return undefined;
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
  }, [JumpDialog]);
  return isDrawn && JumpDialog && <JumpDialog open={asked} onClose={() => setAsked(0)} />;
}
