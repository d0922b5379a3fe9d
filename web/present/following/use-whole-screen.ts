/*
 * Makes an element fill the screen and turns the screen to landscape where that works. If the
 * browser refuses, `isFocused` takes over and the caller has to lay out the page by it. `isFull`
 * is true in both cases, so one `toggle` leaves either.
 */
import { type RefObject, useEffect, useState } from 'react';
import { enterFullScreen, leaveFullScreen, useFullScreenElement } from '../full-screen.ts';

type Turnable = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> };

/** `isFocused`: the browser gives its full screen to films only, so the slide fills the page instead. */
export function useWholeScreen(root: RefObject<HTMLElement | null>) {
  const isInBrowser = useFullScreenElement() !== null;
  const [isFocused, setFocused] = useState(false);
  const isFull = isInBrowser || isFocused;

  async function enter(): Promise<void> {
    if (!root.current) return;
    try {
      await enterFullScreen(root.current);
    } catch {
      setFocused(true);
      return;
    }
    // The lock comes after full screen, because browsers commonly refuse it before. A refusal, or
    // no `lock` at all, changes nothing else.
    const { orientation }: { orientation?: Turnable } = screen;
    await orientation?.lock?.('landscape').catch(() => {});
  }

  async function leave(): Promise<void> {
    setFocused(false);
    await leaveFullScreen().catch(() => {});
    try {
      screen.orientation.unlock();
    } catch {
      // It was never locked there.
    }
  }

  useEffect(() => {
    // The browser handles Escape in its own full screen; here the page has to.
    if (!isFocused) return undefined;
    const press = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') setFocused(false);
    };
    document.addEventListener('keydown', press);
    return () => document.removeEventListener('keydown', press);
  }, [isFocused]);

  return { isFull, isFocused, toggle: () => void (isFull ? leave() : enter()) };
}
