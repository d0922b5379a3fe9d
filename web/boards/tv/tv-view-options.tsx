/*
 * Steers a board on a television by remote or keyboard, with a menu offering much the same
 * actions. Key presses are first given common names by tvKey, then move the focus in an open menu
 * or run an entry of the action table. Zooming, panning and fitting go through the control, while
 * pages and following go through the store. The control is held while the menu is open or the host
 * is followed.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { translate } from '#web/foundation/words.ts';
import type { TvControl } from '../canvas/tv-view.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './tv.module.css';
import { detectTvShell, leaveTvBoard, pushTvBackHandler, tvKey } from './tv-shell.ts';

const TV_HINT_MS = 6000;
/**
 * Bigger and then smaller comes back to the same zoom: 1.25 times 1 / 1.25 is 1.
 */
const ZOOM_STEP = 1.25;
/** Of the screen. */
const PAN_STEP = 0.1;

/** The keys of a remote, and a menu for those who do not know them. */
export function TvViewOptions({ store, control }: { store: BoardStore; control: TvControl }) {
  const [isOpen, setOpen] = useState(false);
  const [hasHint, setHint] = useState(true);
  const isFollowing = useBoardState(store, (state) => state.tvFollowing);
  const hasPages = useBoardState(store, ({ pages }) => pages.length > 1);
  const menu = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const timer = setTimeout(() => setHint(false), TV_HINT_MS);
    return () => clearTimeout(timer);
  }, []);
  useEffect(() => {
    control.hold(isOpen || isFollowing);
  }, [control, isOpen, isFollowing]);
  // Neither following nor the hold outlasts this component.
  useEffect(
    () => () => {
      store.setTvFollowsHost(false);
      control.hold(false);
    },
    [store, control],
  );
  // Focus goes to the first button so that Enter and the arrows have a place to start. Back
  // handlers are asked newest first, so back closes the menu before an earlier handler leaves the
  // board.
  useEffect(() => {
    if (!isOpen) return undefined;
    menu.current?.querySelector('button')?.focus();
    return pushTvBackHandler(() => {
      setOpen(false);
      return true;
    });
  }, [isOpen]);

  const followHost = (follows: boolean) => {
    store.setTvFollowsHost(follows);
    const { board, pages } = store.getState();
    // Ending the following leaves the view where it is. Starting it jumps to the host's page and
    // view at once, if the board has one.
    if (!follows || !board?.hostView) return;
    const { pageId, ...view } = board.hostView;
    if (pages.some(({ id }) => id === pageId)) store.setPage(pageId, { fromFollow: true });
    store.setViewport(view, { fromFollow: true });
  };
  // Fitting picks a view on this screen, so following the host ends first.
  const byItself = (show: () => void) => {
    if (store.getState().tvFollowing) followHost(false);
    show();
  };
  const turn = (step: 1 | -1) => {
    const { pages, pageId } = store.getState();
    const place = pages.findIndex(({ id }) => id === pageId);
    // Adding the length keeps the index from going negative: of three pages, back from the first
    // is (0 - 1 + 3) % 3 = 2, the last.
    const next = pages[(place + step + pages.length) % pages.length];
    if (next && pages.length > 1) store.setPage(next.id, { fromFollow: true });
  };

  // Asked anew at each use, since there may be no view yet; the action then does nothing.
  const view = () => control.api();
  const actions: Readonly<Record<string, () => void>> = {
    Enter: () => setOpen(true),
    ' ': () => setOpen(true),
    ContextMenu: () => setOpen(true),
    Blue: () => setOpen(true),
    '+': () => view()?.zoom(ZOOM_STEP),
    '=': () => view()?.zoom(ZOOM_STEP),
    '-': () => view()?.zoom(1 / ZOOM_STEP),
    _: () => view()?.zoom(1 / ZOOM_STEP),
    '0': () => byItself(() => view()?.fitNotes()),
    Red: () => byItself(() => view()?.fitNotes()),
    Green: () => byItself(() => view()?.fitWhole()),
    Yellow: () => followHost(!store.getState().tvFollowing),
    PageDown: () => turn(1),
    PageUp: () => turn(-1),
    ArrowLeft: () => view()?.pan(-PAN_STEP, 0),
    ArrowRight: () => view()?.pan(PAN_STEP, 0),
    ArrowUp: () => view()?.pan(0, -PAN_STEP),
    ArrowDown: () => view()?.pan(0, PAN_STEP),
  };
  const moveFocus = (step: 1 | -1) => {
    const buttons = [...(menu.current?.querySelectorAll('button') ?? [])];
    const place = buttons.findIndex((button) => button === document.activeElement);
    // Of four buttons, forward from the last gives 4 % 4 = 0, the first; back from the first gives
    // -1, which at() reads as the last.
    buttons.at((place + step) % buttons.length)?.focus();
  };
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const key = tvKey(event);
    // Enter is not handled while the menu is open, so the browser's default still clicks the
    // focused button.
    if (isOpen) {
      if (key === 'Escape') setOpen(false);
      else if (key === 'ArrowDown' || key === 'ArrowRight') moveFocus(1);
      else if (key === 'ArrowUp' || key === 'ArrowLeft') moveFocus(-1);
      else return;
      event.preventDefault();
    } else if (key === 'Escape') {
      // In a wrapper this sends the event that TvPage listens for; in a plain browser the key does
      // nothing here.
      if (detectTvShell()) leaveTvBoard();
    } else if (Object.hasOwn(actions, key)) {
      event.preventDefault();
      setHint(false);
      actions[key]?.();
    }
  });
  // One listener is enough: an effect event sees the newest isOpen and actions without being a
  // dependency.
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);

  if (!isOpen) return hasHint && <p className={style.hint}>{translate('Press OK for view options')}</p>;
  // Items that stay, such as zooming and turning pages, can be pressed several times in a row
  // without opening the menu again.
  const item = (label: ReactNode, act: () => void, stays = false) => (
    <button
      type="button"
      role="menuitem"
      onClick={() => {
        act();
        if (!stays) setOpen(false);
      }}
    >
      {label}
    </button>
  );
  return (
    <div ref={menu} role="menu" aria-label={translate('View options')} className={style.menu}>
      {item(translate('Fit the notes'), () => byItself(() => view()?.fitNotes()))}
      {item(translate('Whole page'), () => byItself(() => view()?.fitWhole()))}
      {item(translate('Bigger'), () => view()?.zoom(ZOOM_STEP), true)}
      {item(translate('Smaller'), () => view()?.zoom(1 / ZOOM_STEP), true)}
      <button
        type="button"
        role="menuitemcheckbox"
        aria-checked={isFollowing}
        onClick={() => {
          followHost(!isFollowing);
          setOpen(false);
        }}
      >
        {isFollowing ? translate('Stop following the host') : translate('Follow the host')}
      </button>
      {hasPages && item(translate('Next page'), () => turn(1), true)}
      {hasPages && item(translate('Previous page'), () => turn(-1), true)}
      {item(translate('Close'), () => {})}
    </div>
  );
}
