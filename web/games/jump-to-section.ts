import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';

/** The section comes to the top of the window, and the keyboard goes on from there. */
export function jumpToSection(id: string): void {
  const section = document.getElementById(id);
  section?.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'auto' : 'smooth' });
  focusSection(id);
}

/** For what was pressed and is gone. */
export const focusSection = (id: string): void =>
  document.getElementById(id)?.querySelector('h2')?.focus({ preventScroll: true });

const BEGINNING = '#recess-';

/** The page opens at a section that its address names. */
export const useOpensAtSection = (): boolean => useLocation().hash.startsWith(BEGINNING);

/**
 * Goes to that section, once all is there that could still push it away. Whoever comes again by the same address has
 * another location.
 */
export function useJumpToSection(isThere: boolean): void {
  const location = useLocation();
  useEffect(() => {
    if (isThere && location.hash.startsWith(BEGINNING)) jumpToSection(location.hash.slice(1));
  }, [isThere, location]);
}
