import { type RefObject, useEffect, useEffectEvent } from 'react';
import { type PresenterAction, presenterKeyAction } from '#shared/vocabulary/presentation-model.ts';

/**
 * The keys of the presenter and of remote controls, whatever has the focus in the dialog that `content` stands in (see
 * `useKeptFocus`). `onAction` answers whether it did something.
 */
export function usePresenterKeys(
  content: RefObject<Element | null>,
  onAction: (action: PresenterAction) => boolean,
): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, defaultPrevented, repeat } = event;
    const action = presenterKeyAction(key);
    // Held down, it would make the room's screen flicker.
    if (repeat && (action === 'black' || action === 'grid')) return;
    const dialog = content.current?.closest('dialog');
    if (!dialog || altKey || ctrlKey || metaKey || defaultPrevented) return;
    // Remote controls begin a talk with it, and browsers load the page anew.
    if (key === 'F5') event.preventDefault();
    if (!action) return;
    if (!isTaken(event, dialog) && onAction(action)) event.preventDefault();
  });
  useEffect(() => {
    const hear = (event: KeyboardEvent) => press(event);
    document.addEventListener('keydown', hear);
    return () => document.removeEventListener('keydown', hear);
  }, []);
}

const TEXTS = 'textarea, select, [contenteditable], input:not([type="checkbox"], [type="radio"])';
const PRESSED = 'button, a, input';

/** What somebody types, presses or chooses is no step; neither is what they do in a question on top. */
function isTaken({ target, key }: KeyboardEvent, dialog: Element): boolean {
  if (!(target instanceof Element) || target.closest('dialog') !== dialog) return true;
  if (target.closest(`[role="menu"], ${TEXTS}`)) return true;
  return (key === 'Enter' || key === ' ') && target.closest(PRESSED) !== null;
}
