/**
 * Tells the main process what a person does in a page and with its window. It is sent to the browser as text, so it
 * uses nothing from outside itself.
 */
import type { AskMain, TellMain } from './page-worlds.ts';

/** `allKeys`: every key is asked about, and not only those that can be a shortcut. */
export function watchPage(ask: AskMain, tell: TellMain, headless: boolean, allKeys: boolean): void {
  /** Hears what the page left to its surroundings: listens last, on the way out of the document. */
  const onUnhandled = <Name extends 'contextmenu' | 'keydown'>(
    name: Name,
    listener: (event: WindowEventMap[Name]) => void,
  ) => {
    const last = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented) listener(event);
    };
    addEventListener(name, () => addEventListener(name, last, { once: true }), true);
  };

  const inputOf = (event: KeyboardEvent): Electron.Input => ({
    type: 'keyDown',
    key: event.key,
    code: event.code,
    isAutoRepeat: event.repeat,
    isComposing: event.isComposing,
    shift: event.shiftKey,
    control: event.ctrlKey,
    alt: event.altKey,
    meta: event.metaKey,
    location: event.location,
    modifiers: [
      ...(event.shiftKey ? ['shift'] : []),
      ...(event.ctrlKey ? ['control'] : []),
      ...(event.altKey ? ['alt'] : []),
      ...(event.metaKey ? ['meta'] : []),
    ],
  });
  const canBeShortcut = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
    ctrlKey || altKey || metaKey || /^F\d+$/.test(key);
  if (allKeys) {
    addEventListener(
      'keydown',
      (event) => {
        if (!ask.now({ kind: 'key', input: inputOf(event) })) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      true,
    );
  }
  onUnhandled('keydown', (event) => {
    if (canBeShortcut(event) && ask.now({ kind: 'shortcut', input: inputOf(event) })) event.preventDefault();
  });

  onUnhandled('contextmenu', (event) => {
    const [clicked] = event.composedPath();
    const element = clicked instanceof Element ? clicked : document.body;
    const field = element.closest<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
    const isEditable = field
      ? !field.disabled && !field.readOnly
      : element instanceof HTMLElement && element.isContentEditable;
    const selectionText = field
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection());
    const link = element.closest<HTMLAnchorElement>('a[href]');
    const selected = selectionText !== '';
    const params = {
      x: event.clientX,
      y: event.clientY,
      linkURL: link?.href ?? '',
      linkText: link?.innerText ?? '',
      pageURL: location.href,
      isEditable,
      selectionText,
      // The browser tells nobody which words it underlines.
      misspelledWord: '',
      dictionarySuggestions: [],
      editFlags: {
        canUndo: isEditable,
        canRedo: isEditable,
        canCut: isEditable && selected,
        canCopy: selected,
        canPaste: isEditable,
        canDelete: isEditable && selected,
        canSelectAll: true,
        canEditRichly: isEditable && !field,
      },
    };
    tell({ kind: 'context-menu', params });
  });

  let title = '';
  const tellTitle = () => {
    if (document.title === title) return;
    title = document.title;
    tell({ kind: 'title', title });
  };
  addEventListener('DOMContentLoaded', () => {
    tellTitle();
    const everything = { subtree: true, childList: true, characterData: true };
    new MutationObserver(tellTitle).observe(document.head, everything);
  });

  // What a person does with the window itself shows here first; a moved one when the pointer is back from its frame.
  if (!headless) {
    let last = '';
    const tellWindow = () => {
      const focused = document.hasFocus();
      const now = [focused, screenX, screenY, outerWidth, outerHeight].join(' ');
      if (now !== last) tell({ kind: 'window-changed', focused });
      last = now;
    };
    for (const name of ['focus', 'blur', 'resize']) addEventListener(name, tellWindow);
    document.addEventListener('mouseenter', tellWindow);
  }

  // Addresses of other programs would be handed to the system at once.
  navigation.addEventListener('navigate', (event) => {
    const { protocol } = new URL(event.destination.url);
    if (/^(https?|about|blob|data|file|javascript):$/.test(protocol)) return;
    event.preventDefault();
    tell({ kind: 'open-outside', address: event.destination.url });
  });
}
