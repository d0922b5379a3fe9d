import { type RefObject, useEffect, useState } from 'react';

/** Phones and tablets of this kind give the whole screen to films only, and so do browsers without the request. */
function drawsOwnFullScreen(): boolean {
  const { userAgent, maxTouchPoints } = navigator;
  const isAppleTouch =
    /iPad|iPhone|iPod/.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);
  return isAppleTouch || !('requestFullscreen' in document.documentElement);
}

/** `own`: the page itself gives the target the whole window, since the browser does not. */
export function useFullScreen(target: RefObject<HTMLElement | null>) {
  const [isFull, setIsFull] = useState(false);
  const [own] = useState(drawsOwnFullScreen);
  useEffect(() => {
    if (own) {
      if (!isFull) return undefined;
      const press = ({ key }: KeyboardEvent) => key === 'Escape' && setIsFull(false);
      document.addEventListener('keydown', press);
      return () => document.removeEventListener('keydown', press);
    }
    const follow = () => {
      const { fullscreenElement } = document;
      setIsFull(fullscreenElement !== null && fullscreenElement === target.current);
    };
    document.addEventListener('fullscreenchange', follow);
    return () => document.removeEventListener('fullscreenchange', follow);
  }, [own, isFull, target]);

  const toggle = () => {
    if (own) setIsFull(!isFull);
    // What the browser refuses changes nothing.
    else if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
    else target.current?.requestFullscreen().catch(() => {});
  };
  return { isFull, supported: true, own, toggle };
}
