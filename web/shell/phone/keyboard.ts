/** The phone's keyboard: where it is, what stays above it, and putting it away. */
import { Keyboard, KeyboardResize } from '@capacitor/keyboard';
import compose from '#web/foundation/compose/compose-box.module.css';
import {
  KEEPS_ABOVE_KEYBOARD,
  keyboardHeight,
  setKeyboardHeight,
} from '#web/foundation/host/phone-keyboard.ts';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';
import { isIphone, quietly } from './native-plugins.ts';

/**
 * CSS pixels left free between the field and the keyboard.
 */
const MARGIN = 12;
const SWIPE = 40;
/**
 * Input types without text to write. Any type not listed counts as typed.
 */
const NOT_TYPED = ['checkbox', 'radio', 'button', 'submit', 'reset', 'file', 'range', 'color', 'hidden'];

const page = document.documentElement;

export function followKeyboard(): void {
  const tell = (event: 'varno:keyboard-moving' | 'varno:keyboard-settled') => dispatchEvent(new Event(event));
  // The event is heard before the class and the height change, so listeners still find the page as
  // it was.
  const move = (isOpen: boolean, height: number) => {
    tell('varno:keyboard-moving');
    page.classList.toggle('kb-open', isOpen);
    // Android makes the page smaller by itself. On iPhones the keyboard lies over it.
    if (isIphone) setKeyboardHeight(height);
  };
  const settle = () => void tell('varno:keyboard-settled');
  // Otherwise the keyboard would count twice.
  if (isIphone) void quietly(Keyboard.setResizeMode({ mode: KeyboardResize.None }));
  void Keyboard.addListener('keyboardWillShow', (told) => move(true, told.keyboardHeight));
  void Keyboard.addListener('keyboardWillHide', () => move(false, 0));
  void Keyboard.addListener('keyboardDidShow', settle);
  void Keyboard.addListener('keyboardDidHide', settle);
  watchKeyboard(() => void quietly(Keyboard.hide()));
}

/**
 * Also takes null. Of editable elements only those with the attribute exactly `"true"` count.
 */
function isTyped(element: Element | null): element is HTMLElement {
  if (element instanceof HTMLInputElement) return !NOT_TYPED.includes(element.type);
  return element instanceof HTMLTextAreaElement || element?.getAttribute('contenteditable') === 'true';
}

/** `hide` puts the keyboard away. */
export function watchKeyboard(hide: () => void): void {
  // Shared by all callers: several wishes before the next frame end in one scroll, and the last
  // one's behavior wins.
  let frame = 0;
  const showSoon = (wanted: ScrollBehavior) => {
    const behavior = prefersReducedMotion() ? 'instant' : wanted;
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => showFocused(behavior));
  };
  addEventListener('varno:keyboard', () => {
    page.style.setProperty('--varno-kb', `${keyboardHeight}px`);
    showSoon('smooth');
  });
  document.addEventListener('focusin', () => showSoon('smooth'));
  document.addEventListener('input', () => showSoon('instant'));
  hideBySwipe(hide);
}

/** Brings what somebody writes in above the keyboard. */
function showFocused(behavior: ScrollBehavior): void {
  const field = document.activeElement;
  // `followKeyboard` sets the height on iPhones only. Where it stays 0, nothing is scrolled.
  if (keyboardHeight === 0 || !isTyped(field) || field.closest(`[${KEEPS_ABOVE_KEYBOARD}]`)) return;
  if (field.closest('[data-full-screen]')) {
    // A box that fills the window ends above the keyboard by itself.
    scrollTo({ top: 0, behavior });
    return;
  }
  field.scrollIntoView({ block: 'nearest', behavior });
  // With a window of 800 and a keyboard of 300, 488 are free. A composer up to 244 high is shown
  // whole, a taller one only by its field. A bottom at 520 scrolls the page by 32.
  const free = innerHeight - keyboardHeight - MARGIN;
  const composer = field.closest(`.${compose.box}`)?.getBoundingClientRect();
  const isSmall = composer !== undefined && composer.height <= free / 2;
  const { bottom } = isSmall ? composer : field.getBoundingClientRect();
  if (bottom > free) scrollBy({ top: bottom - free, behavior });
}

function hideBySwipe(hide: () => void): void {
  // Null while no swipe is followed.
  let start: { x: number; y: number; target: EventTarget | null } | null = null;
  // The browser scrolls without waiting for these listeners, so they cannot call `preventDefault`.
  const passive = { passive: true };
  const end = () => {
    start = null;
  };
  const begin = ({ touches, target }: TouchEvent) => {
    const [touch] = touches;
    // A second finger ends the following, and a closed keyboard never starts it.
    const isFollowed = touch && touches.length === 1 && page.classList.contains('kb-open');
    start = isFollowed ? { x: touch.clientX, y: touch.clientY, target } : null;
  };
  const follow = ({ touches: [touch] }: TouchEvent) => {
    if (!start || !touch) return;
    const [down, aside] = [touch.clientY - start.y, Math.abs(touch.clientX - start.x)];
    // The way must be at least 40 down and twice as far as aside: 50 down with 20 aside counts,
    // with 30 it does not.
    if (down < SWIPE || down < 2 * aside) return;
    const { target } = start;
    // Ends the swipe before acting, so that one swipe acts at most once. The target is read first
    // because this clears it.
    end();
    const field = document.activeElement;
    if (!isTyped(field)) return;
    // A swipe that began inside a field with more text than it shows is meant to scroll that text.
    const scrollsItself = field.contains(target as Node) && field.scrollHeight > field.clientHeight;
    if (scrollsItself) return;
    // Without the focus, `showFocused` no longer finds a field to scroll to.
    field.blur();
    hide();
  };
  document.addEventListener('touchstart', begin, passive);
  document.addEventListener('touchmove', follow, passive);
  document.addEventListener('touchend', end, passive);
  document.addEventListener('touchcancel', end, passive);
}
