import { useLayoutEffect, useState } from 'react';

/** Without what the phone's keyboard covers. Looking closer with two fingers changes nothing. */
function visibleSize(): { width: number; height: number } {
  const { width, height, scale } = visualViewport ?? { width: innerWidth, height: innerHeight, scale: 1 };
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

const isUpright = () => {
  const { width, height } = visibleSize();
  return height > width;
};

/** Tells the styles how much of the page can be seen, and answers whether that is higher than wide. */
export function useVisibleViewport(): boolean {
  const [isPortrait, setPortrait] = useState(isUpright);
  useLayoutEffect(() => {
    const measure = () => {
      const { width, height } = visibleSize();
      const { style } = document.documentElement;
      style.setProperty('--present-vw', `${width}px`);
      style.setProperty('--present-vh', `${height}px`);
      setPortrait(isUpright());
    };
    measure();
    visualViewport?.addEventListener('resize', measure);
    addEventListener('resize', measure);
    addEventListener('orientationchange', measure);
    return () => {
      visualViewport?.removeEventListener('resize', measure);
      removeEventListener('resize', measure);
      removeEventListener('orientationchange', measure);
    };
  }, []);
  return isPortrait;
}
