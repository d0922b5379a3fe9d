/** The browser's full screen. Some know it only under an older name. */
import { useSyncExternalStore } from 'react';

type OlderDocument = Document & {
  webkitFullscreenEnabled?: boolean;
  webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?: () => void;
};
type OlderElement = HTMLElement & { webkitRequestFullscreen?: () => void };

const page: OlderDocument = document;

const fullScreenElement = (): Element | null =>
  page.fullscreenElement ?? page.webkitFullscreenElement ?? null;

/** Fails where the browser does not allow it. */
export async function enterFullScreen(element: OlderElement): Promise<void> {
  if (page.fullscreenEnabled) await element.requestFullscreen();
  else if (page.webkitFullscreenEnabled) element.webkitRequestFullscreen?.();
  else throw new Error('This browser shows nothing in full screen.');
}

export async function leaveFullScreen(): Promise<void> {
  if (page.fullscreenElement) await page.exitFullscreen();
  else if (page.webkitFullscreenElement) page.webkitExitFullscreen?.();
}

const CHANGES = ['fullscreenchange', 'webkitfullscreenchange'];

function followFullScreen(tell: () => void): () => void {
  for (const change of CHANGES) page.addEventListener(change, tell);
  return () => {
    for (const change of CHANGES) page.removeEventListener(change, tell);
  };
}

/** What fills the screen; null while nothing does. */
export const useFullScreenElement = (): Element | null =>
  useSyncExternalStore(followFullScreen, fullScreenElement);
