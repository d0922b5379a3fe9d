import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../look/classes.ts';
import { markPage } from '../look/mark-page.ts';
import { besidePage } from './beside-page.tsx';
import style from './window-layer.module.css';

type WindowLayerProps = {
  label: string;
  /** One of the looks in `tokens.css`, where it has one of its own. */
  theme?: string;
  className?: string;
  onLeave: () => void;
  children: ReactNode;
};

/**
 * A page that has the whole window to itself. The frame is behind it and out of reach meanwhile. It is no dialog of the
 * platform: calls that ring, toasts and dialogs stand before it.
 */
export function WindowLayer({ label, theme, className, onLeave, children }: WindowLayerProps) {
  const ref = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const frame = document.querySelector<HTMLElement>('[data-frame]');
    const letPageMove = markPage('behind-dialog');
    if (frame) frame.inert = true;
    return () => {
      letPageMove();
      if (frame) frame.inert = false;
    };
  }, []);
  const leave = useEffectEvent(onLeave);
  // Wherever the focus is: what stood before the layer, such as a call that rang, takes it along.
  useEffect(() => {
    const leaveByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      leave();
    };
    document.addEventListener('keydown', leaveByKey);
    return () => document.removeEventListener('keydown', leaveByKey);
  }, []);
  useEffect(() => {
    const heading = ref.current?.querySelector<HTMLElement>('h1');
    (heading ?? ref.current)?.focus({ preventScroll: true });
  }, []);
  return createPortal(
    <section
      ref={ref}
      role="dialog"
      aria-label={label}
      data-theme={theme}
      tabIndex={-1}
      className={classes(style.layer, className)}
    >
      {children}
    </section>,
    besidePage(),
  );
}
