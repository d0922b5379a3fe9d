/*
 * Shows in a window of its own the cards that the desktop app sends. Each message from the app
 * brings the full set of cards and the preferences; the page brings its store into line with the
 * set and draws it with the same stack as the main page. Back to the app go the paths to open, the
 * cards that are done, the ones being written in and the height of the content.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import type { PopupPrefs } from '#shared/records/popups.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { popupActions } from '../cards/popup-actions.ts';
import { popupCorner, popupSize } from '../cards/popup-prefs.ts';
import { PopupStack } from '../cards/popup-stack.tsx';
import { popupStore } from '../cards/popup-store.ts';
import { readMembershipId } from '../queries.ts';
import style from './popup-window-page.module.css';

/** The page of the desktop app's window of cards. The window is as large as what this page measures. */
export function PopupWindowPage() {
  // These hold until the app's first message, which replaces all four.
  const [prefs, setPrefs] = useState<PopupPrefs>(() => ({
    corner: popupCorner(),
    size: popupSize(),
    staySec: 10,
    fullScreen: true,
  }));
  const toast = useToast();
  const actions = useMemo(
    () =>
      popupActions((path) => varnoDesktop?.popupOpen(path), {
        toast,
        // If the id cannot be read the actions get null instead of a rejected promise.
        meId: () => readMembershipId().catch(() => null),
        removed: (id) => varnoDesktop?.popupDone(id),
      }),
    [toast],
  );
  const content = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const { dataset } = document.documentElement;
    dataset.popupWindow = '';
    return () => {
      delete dataset.popupWindow;
    };
  }, []);

  useEffect(() => {
    varnoDesktop?.onPopupCards(({ cards, prefs: chosen }) => {
      setPrefs(chosen);
      const ids = new Set(cards.map(({ notificationId }) => notificationId));
      const shown = popupStore.list();
      // What the app no longer lists goes first; then only unknown cards are added. Adding a known
      // one again would move it to the top.
      for (const { card } of shown) if (!ids.has(card.notificationId)) popupStore.remove(card.notificationId);
      const known = new Set(shown.map(({ card }) => card.notificationId));
      for (const card of cards) if (!known.has(card.notificationId)) popupStore.add(card);
    });
    // Runs on each change of the store, so the app also hears of an empty list once nobody writes
    // any more. What `subscribe` returns serves as the clean-up.
    return popupStore.subscribe(() => {
      varnoDesktop?.popupHold?.(
        popupStore
          .list()
          .filter(({ isHeld }) => isHeld)
          .map(({ card }) => card.notificationId),
      );
    });
  }, []);

  useEffect(() => {
    const element = content.current;
    if (!element) return undefined;
    // Rounded up so that a height of 180.4 asks for 181 and the last line is not cut off.
    const tell = () => varnoDesktop?.popupResize(Math.ceil(element.getBoundingClientRect().height));
    tell();
    const watcher = new ResizeObserver(tell);
    watcher.observe(element);
    return () => watcher.disconnect();
  }, []);

  return (
    <main ref={content} className={style.page}>
      <PopupStack prefs={prefs} actions={actions} />
    </main>
  );
}
