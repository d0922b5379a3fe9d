/** New versions of the app. */
import type { MenuItemConstructorOptions } from 'electron';

/** `changed` is called whenever `updateItems` has something else to say. */
export function startUpdates(_changed: () => void): void {}

export const updateItems = (): MenuItemConstructorOptions[] => [];
