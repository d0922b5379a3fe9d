import { type RefObject, useEffect, useEffectEvent } from 'react';

/** What has a use for letters itself. */
const TAKES_LETTERS =
  'input, textarea, select, [contenteditable], dialog, [popover], video, audio, [role^="menu"], [role="listbox"], [role="slider"]';
/** The parts of a screen that have a text box of their own, as `dropAreaMark` marks them. */
const PART = '[data-drop-area]';

type Options = {
  /**
   * Enter sends what stands in the box to somebody outside, and nobody can take it back. So what is typed on a button or a
   * link beside it does not begin there: it may be meant for something else.
   */
  isWary?: boolean;
};

/**
 * Whoever begins to type where nothing takes letters writes in the box, from the first letter on: that of the part of the
 * screen in which they are, or else of the first part.
 */
export function useTakesTyping(box: RefObject<HTMLTextAreaElement | null>, options?: Options): void {
  useBeginsByTyping(box, () => box.current?.focus({ preventScroll: true }), options);
  useEffect(() => {
    const text = box.current;
    // Until somebody has been there, the browser takes the beginning of what stands in it for their place.
    const goToEnd = () => {
      if (text?.selectionEnd === 0) text.setSelectionRange(text.value.length, text.value.length);
    };
    text?.addEventListener('focus', goToEnd, { once: true });
    return () => text?.removeEventListener('focus', goToEnd);
  }, [box]);
}

/**
 * The same for a box that is still closed, and whose place is in that part of the screen: where `begin` has opened it and given
 * it the focus, the first letter stands in it.
 */
export function useBeginsByTyping(
  place: RefObject<Element | null>,
  begin: () => void,
  { isWary = false }: Options = {},
): void {
  const act = useEffectEvent(begin);
  useEffect(() => {
    const take = (event: KeyboardEvent) => {
      const { target } = event;
      if (!isLetter(event) || !(target instanceof Element) || target.closest(TAKES_LETTERS)) return;
      if (document.documentElement.hasAttribute('data-behind-dialog')) return;
      const own = placeOf(target)?.closest(PART);
      if (!own && isWary && target.closest('a, button, summary')) return;
      const part = own ?? document.querySelector(PART);
      if (part && part === place.current?.closest(PART)) act();
    };
    document.addEventListener('keydown', take);
    return () => document.removeEventListener('keydown', take);
  }, [place, isWary]);
}

/**
 * Who presses on something that takes no focus leaves it with all that is around. The browser keeps the place as its selection:
 * what is meant for the team must not begin a customer's reply.
 */
function placeOf(target: Element): Element | null {
  const pressed = getSelection()?.anchorNode;
  if (!pressed || !target.contains(pressed)) return target;
  return pressed instanceof Element ? pressed : pressed.parentElement;
}

/** Space scrolls and presses. Input methods and accents tell their first key by a name. */
export function isLetter(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey, defaultPrevented } = event;
  const writes = /^.$/u.test(key) || key === 'Dead' || key === 'Process';
  const isShortcut = metaKey || ((ctrlKey || altKey) && !event.getModifierState('AltGraph'));
  return writes && key !== ' ' && !isShortcut && !defaultPrevented;
}
