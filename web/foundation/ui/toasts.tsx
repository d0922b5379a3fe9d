import { CircleAlert, CircleCheck } from 'lucide-react';
import {
  createContext,
  type FocusEvent,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { shownOrganization } from '../api.ts';
import { keepFocusProps } from '../compose/keep-focus.ts';
import { classes } from '../look/classes.ts';
import { isPhoneLayout } from '../look/narrow-layout.ts';
import { doIn } from '../openers.ts';
import { createStore, type Store, useStore } from '../store.ts';
import { whenIdle } from '../when-idle.ts';
import { isFocusLost } from './lost-focus.ts';
import style from './toasts.module.css';

type ToastKind = 'ok' | 'error';
type ToastAction = {
  label: string;
  onClick: () => void;
  /** The moment (as `Date.now` tells it) up to which it is offered, in place of the usual ten seconds. */
  until?: number;
  /** It concerns the page, whichever organization is at work there. */
  isOfPage?: boolean;
};
type Toast = {
  id: string;
  text: ReactNode;
  kind: ToastKind;
  action?: ToastAction;
  about?: string;
  /** Where it was told, and where its button is to do what it offers. */
  organizationId: string | undefined;
};
/** `about`: the id of what it tells of. What earlier toasts told of that is past, and so is what they offered. */
type ShowToast = (text: ReactNode, kind?: ToastKind, action?: ToastAction, about?: string) => void;

/** `hosts`: the places on the screen that can show toasts, oldest first. */
type Toaster = { toasts: Store<readonly Toast[]>; hosts: Store<readonly object[]>; show: ShowToast };

const MOST_TOASTS = 3;

function timeOf({ kind, action }: Toast): number {
  if (action?.until) return Math.max(0, action.until - Date.now());
  if (action) return 10_000;
  return kind === 'error' ? 7000 : 4000;
}

function createToaster(): Toaster {
  const toasts = createStore<readonly Toast[]>([]);
  return {
    toasts,
    hosts: createStore<readonly object[]>([]),
    show: (text, kind = 'ok', action, about) => {
      const organizationId = action?.isOfPage ? undefined : shownOrganization();
      const toast = { id: crypto.randomUUID(), text, kind, action, about, organizationId };
      toasts.set((shown) => {
        const current = shown.filter((earlier) => about === undefined || earlier.about !== about);
        return [...withRoomForOne(current), toast];
      });
      setTimeout(() => remove(toasts, toast), timeOf(toast));
    },
  };
}

/** The oldest goes first, but not what is offered for a certain time: nothing else may offer that. */
function withRoomForOne(toasts: readonly Toast[]): readonly Toast[] {
  const passing = toasts.filter(({ action }) => !action?.until);
  const tooMany = passing.slice(0, Math.max(0, toasts.length + 1 - MOST_TOASTS));
  return toasts.filter((toast) => !tooMany.includes(toast));
}

function remove(toasts: Toaster['toasts'], toast: Pick<Toast, 'id'>): void {
  toasts.set((shown) => shown.filter(({ id }) => id !== toast.id));
}

const Context = createContext<Toaster | null>(null);

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toaster] = useState(createToaster);
  return (
    <Context value={toaster}>
      {children}
      <ToastHost />
    </Context>
  );
}

const showNothing: ShowToast = () => {};

export function useToast(): ShowToast {
  return useContext(Context)?.show ?? showNothing;
}

/** A place for toasts. The newest one on the screen shows them, so that they follow the person into a dialog. */
export function ToastHost() {
  const toaster = useContext(Context);
  return toaster && <Host toaster={toaster} />;
}

/** What the highest toast takes of the window's lower edge, with the room below it. */
const TOAST_PX = 80;

/**
 * On a phone a toast is as wide as the text box at the lower edge of the window, which `data-at-foot` marks, and would cover
 * what somebody writes there. Buttons that are there on some days and further up on others say `buttons`: they stay free
 * everywhere.
 */
function stayAboveBox(host: HTMLElement): void {
  const box = host.closest('dialog') ? null : document.querySelector<HTMLElement>('[data-at-foot]');
  const { top = 0, height = 0, bottom = 0 } = box?.getBoundingClientRect() ?? {};
  // It may stand further down on a long page.
  const isSmall = height > 0 && height < innerHeight / 2 && top < innerHeight;
  if (box?.dataset.atFoot === 'buttons') {
    const isInTheWay = isSmall && bottom > innerHeight - TOAST_PX;
    host.style.setProperty('--foot-h', `${isInTheWay ? Math.round(innerHeight - top) : 0}px`);
  } else if (isPhoneLayout() && isSmall && bottom > innerHeight - 40) {
    host.style.setProperty('--foot-h', `${height}px`);
  } else host.style.removeProperty('--foot-h');
}

/** A toast goes with its button, pressed or not: whoever was on it goes on where they were before. Answers what the button needs. */
function useFocusBefore() {
  const used = useRef<{ button: Element; before: EventTarget | null } | null>(null);
  useEffect(() => {
    if (!used.current || used.current.button.isConnected) return;
    const { before } = used.current;
    used.current = null;
    if (isFocusLost() && before instanceof HTMLElement) {
      before.focus({ preventScroll: true });
    }
  });
  return ({ currentTarget: button, relatedTarget }: FocusEvent) => {
    const { current } = used;
    // From one toast to the next.
    const before = current && relatedTarget === current.button ? current.before : relatedTarget;
    used.current = { button, before };
  };
}

function Host({ toaster: { toasts, hosts } }: { toaster: Toaster }) {
  const ref = useRef<HTMLDivElement>(null);
  const [self] = useState<object>({});
  const isNewest = useStore(hosts).at(-1) === self;
  const shown = useStore(toasts);
  useLayoutEffect(() => {
    hosts.set((others) => [...others, self]);
    return () => hosts.set((others) => others.filter((other) => other !== self));
  }, [hosts, self]);
  // Readers of the screen hear what comes into a place that is there already. Opening it makes the browser lay the whole page
  // out, so it waits until a new screen is drawn, unless something is told before.
  const isAwaited = isNewest && shown.length > 0;
  const isOpen = useRef(false);
  useLayoutEffect(() => {
    if (isOpen.current) return undefined;
    const open = () => {
      ref.current?.showPopover?.();
      isOpen.current = true;
    };
    if (!isAwaited) return whenIdle(open);
    open();
    return undefined;
  }, [isAwaited]);
  useLayoutEffect(() => {
    const host = ref.current;
    if (!isAwaited || !host) return undefined;
    // What is told of often changes the page a moment later.
    const sizes = new ResizeObserver(() => stayAboveBox(host));
    sizes.observe(document.body);
    stayAboveBox(host);
    return () => sizes.disconnect();
  }, [isAwaited]);
  const noteFocus = useFocusBefore();
  return (
    <div ref={ref} role="status" popover="manual" className={style.host}>
      {isNewest &&
        shown.map(({ action, ...toast }) => (
          <div key={toast.id} className={classes(style.toast, toast.kind === 'error' && style.error)}>
            {toast.kind === 'error' ? <CircleAlert /> : <CircleCheck />}
            {toast.text}
            {action && (
              <button
                {...keepFocusProps}
                type="button"
                onFocus={noteFocus}
                onClick={() => {
                  doIn(toast.organizationId, action.onClick);
                  remove(toasts, toast);
                }}
              >
                {action.label}
              </button>
            )}
          </div>
        ))}
    </div>
  );
}
