import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

const LEAST = 360;
/** Below the element: the bar of narrow windows, or a little air. */
const below = () => (matchMedia('(max-width: 720px)').matches ? 112 : 28);

/** The height with which an element reaches the end of the window, also while a phone's keyboard takes a part of that. */
export function useFillHeight(): { place: RefObject<HTMLDivElement | null>; height: number | undefined } {
  const place = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState<number>();
  useLayoutEffect(() => {
    const measure = () => {
      const top = (place.current?.getBoundingClientRect().top ?? 0) + window.scrollY;
      const seen = window.visualViewport?.height ?? window.innerHeight;
      setHeight(Math.max(LEAST, Math.floor(seen - top - below())));
    };
    measure();
    const { visualViewport } = window;
    window.addEventListener('resize', measure);
    visualViewport?.addEventListener('resize', measure);
    return () => {
      window.removeEventListener('resize', measure);
      visualViewport?.removeEventListener('resize', measure);
    };
  }, []);
  return { place, height };
}
