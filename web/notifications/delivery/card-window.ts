/** The desktop app's window of cards, which shows them over other apps. */
import type { PopupCard, PopupPrefs } from '#shared/records/popups.ts';
import { varnoDesktop } from '#web/foundation/host.ts';

/** Earlier apps had no such window. */
const WINDOW_VERSION = 2;
/** It holds no more. */
const MOST_CARDS = 10;

const { bridgeVersion = 1, showPopups } = varnoDesktop ?? {};
export const hasCardWindow = bridgeVersion >= WINDOW_VERSION && showPopups !== undefined;

/** By their notifications. Some of them may be closed by now. */
let shown: readonly string[] = [];

export const cardsInWindow = (): readonly string[] => shown;

export function showInWindow(card: PopupCard, prefs: PopupPrefs): void {
  shown = [...shown, card.notificationId].slice(-MOST_CARDS);
  showPopups?.([card], prefs);
}

/** The person has read them somewhere else. */
export function dropFromWindow(notificationIds: readonly string[]): void {
  if (notificationIds.length === 0) return;
  shown = shown.filter((id) => !notificationIds.includes(id));
  varnoDesktop?.popupsRead?.([...notificationIds]);
}
