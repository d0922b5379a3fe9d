import { useLayoutEffect, useSyncExternalStore } from 'react';
import { createStore } from '#web/foundation/store.ts';

const currentPath = createStore(location.pathname);

export const onCurrentPath = currentPath.subscribe;

/** The frame tells where the person is. */
export const useTellPath = (pathname: string): void =>
  useLayoutEffect(() => currentPath.set(pathname), [pathname]);

// Most browsers tell it as the address changes: the links are then drawn together with the page, and not once more after it.
if ('navigation' in window) {
  window.navigation.addEventListener('currententrychange', () => currentPath.set(location.pathname));
}

/** Draws a link anew only when it becomes the current one, or no longer is. */
export const useIsCurrent = (path: string): boolean =>
  useSyncExternalStore(currentPath.subscribe, () => currentPath.get() === path);

/** The same for the place to which all paths below it belong. */
export const useIsWithin = (path: string): boolean =>
  useSyncExternalStore(currentPath.subscribe, () => `${currentPath.get()}/`.startsWith(`${path}/`));
