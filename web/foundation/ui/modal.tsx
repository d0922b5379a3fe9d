import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { classes } from '../look/classes.ts';
import { markPage } from '../look/mark-page.ts';
import { goOnAt, isFocusLost, placesAround } from './lost-focus.ts';
import style from './modal.module.css';
import { TopPlace } from './over-everything.tsx';
import { ToastHost } from './toasts.tsx';

type ModalProps = {
  open: boolean;
  /** The person wants to leave. The dialog stays until `open` is false. */
  onDismiss: () => void;
  /** What Escape does in place of dismissing. */
  onEscape?: () => void;
  /** A click outside dismisses too. */
  lightly?: boolean;
  /** The page stays in full sight beside it, and scrolls: it is what the person talks about. */
  beside?: boolean;
  /** The id of its heading. */
  labelledBy: string;
  /** One of the looks in `tokens.css`, where it has one of its own. */
  theme?: string;
  className?: string;
  children: ReactNode;
};

/** A modal dialog of the platform with its own toasts. Its content exists only while it is open. */
export function Modal({ open, ...dialog }: ModalProps) {
  return open ? <OpenModal {...dialog} /> : null;
}

function OpenModal({
  onDismiss,
  onEscape = onDismiss,
  lightly = false,
  beside = false,
  labelledBy,
  theme,
  className,
  children,
}: Omit<ModalProps, 'open'>) {
  const ref = useRef<HTMLDialogElement>(null);
  // The content comes once the dialog shows: only then can a part of it take the focus.
  const [shown, setShown] = useState(false);
  const pressedOutside = useRef(false);
  const dismiss = useEffectEvent(onDismiss);

  useLayoutEffect(() => {
    const dialog = ref.current;
    if (!dialog) return undefined;
    const opener = document.activeElement;
    const places = [...(opener instanceof HTMLElement ? [opener] : []), ...placesAround(opener)];
    // Closed by the browser or by a form: `open` still decides, and nothing written inside may be out of reach.
    const onClose = () => {
      dialog.showModal();
      dismiss();
    };
    dialog.showModal();
    dialog.addEventListener('close', onClose);
    setShown(true);
    return () => {
      dialog.removeEventListener('close', onClose);
      dialog.close();
      // The browser gives the focus back, unless another dialog still lay over the page and closes only now, or what opened this
      // one goes with it.
      queueMicrotask(() => {
        if (isFocusLost()) goOnAt(places);
        else takeLettersAgain(document.activeElement);
      });
    };
  }, []);

  useLayoutEffect(() => {
    if (beside) return undefined;
    keepScrollBarWidth();
    return markPage('behind-dialog');
  }, [beside]);

  // Before the browser acts on it: a second Escape in a row would close the dialog whatever the page says.
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onEscape();
  }
  const isOutside = (event: MouseEvent) => event.target === event.currentTarget;

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- how one leaves a dialog
    <dialog
      ref={ref}
      aria-labelledby={labelledBy}
      data-theme={theme}
      className={classes(style.modal, beside && style.beside, className)}
      onKeyDown={onKeyDown}
      onCancel={(event) => {
        // A file field inside sends the same event when its window is cancelled.
        if (event.target !== event.currentTarget || !event.cancelable) return;
        event.preventDefault();
        onDismiss();
      }}
      onMouseDown={(event) => {
        pressedOutside.current = isOutside(event);
      }}
      onClick={(event) => {
        // A selection of text that ends outside is not a click there.
        if (lightly && pressedOutside.current && isOutside(event)) onDismiss();
      }}
    >
      {shown && children}
      {shown && <ToastHost />}
      {shown && <TopPlace />}
    </dialog>
  );
}

/** The browser gives the focus back to a text box, but not the place in it at which one writes. */
function takeLettersAgain(box: Element | null): void {
  if (!(box instanceof HTMLTextAreaElement || box instanceof HTMLInputElement)) return;
  const { selectionStart, selectionEnd, selectionDirection } = box;
  // Boxes for dates, for example, have none.
  if (selectionStart !== null)
    box.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined);
}

/** For the style sheet; behind a second dialog the scroll bar is gone already. */
function keepScrollBarWidth(): void {
  const page = document.documentElement;
  if (page.hasAttribute('data-behind-dialog')) return;
  page.style.setProperty('--scroll-bar', `${innerWidth - page.clientWidth}px`);
}
