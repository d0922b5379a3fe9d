/** The window of notification cards over other apps. */

/** Whether a message comes from this window. */
export const fromPopup = (_pageId: number, _url: string | undefined): boolean => false;

/** Takes cards and how to show them as a page gave them. */
export function showPopups(_news: object): void {}

export function popupResize(_height: number): void {}

export function popupDone(_notificationId: string): void {}

/** Drops all cards and the window, before the app quits. */
export function closePopups(): void {}
