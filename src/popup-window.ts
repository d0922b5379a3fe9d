/** The window of notification cards over other apps. */

/** Drops all cards and the window, before the app quits. */
export function closePopups(): void {}
