import { useState, useSyncExternalStore } from 'react';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

export const sidebarDefaultWidth = 268;
export const sidebarMinWidth = 220;
export const sidebarMaxWidth = 440;
export const sidebarWidthStep = 16;

const STORAGE_KEY = 'varno.sidebar.width';

const within = (least: number, value: number, most: number) => Math.min(Math.max(value, least), most);

/** The widest that this window has room for. */
export const sidebarWidthLimit = (): number =>
  within(sidebarMinWidth, Math.round(window.innerWidth * 0.4), sidebarMaxWidth);

export const clampSidebarWidth = (width: number): number =>
  Math.round(within(sidebarMinWidth, width, sidebarWidthLimit()));

/** The width in use and its setter. A window that is too small narrows the sidebar without forgetting its width. */
export function useSidebarWidth(): [number, (width: number) => void] {
  const [chosen, setChosen] = useState(storedWidth);
  useSyncExternalStore(followWindow, sidebarWidthLimit);
  const choose = (width: number) => {
    const clamped = clampSidebarWidth(width);
    setChosen(clamped);
    keepOnDevice(STORAGE_KEY, clamped === sidebarDefaultWidth ? null : String(clamped));
  };
  return [clampSidebarWidth(chosen), choose];
}

function followWindow(changed: () => void): () => void {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}

const storedWidth = () => Number(readFromDevice(STORAGE_KEY)) || sidebarDefaultWidth;
