import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';

/** The button or field that a floating part belongs to: it names the part in `aria-controls`. */
export const openerOf = (floating: HTMLElement): HTMLElement | null =>
  document.querySelector(`[aria-controls="${floating.id}"]`);

/**
 * Shows a part with `popover="manual"` above everything else on the page, keeps it where `place` puts it, and closes it
 * when somebody presses elsewhere.
 */
export function useFloating(
  ref: RefObject<HTMLElement | null>,
  place: (floating: HTMLElement, opener: HTMLElement) => void,
  onClose: () => void,
): void {
  const placeNow = useEffectEvent(() => {
    const opener = ref.current && openerOf(ref.current);
    if (ref.current && opener) place(ref.current, opener);
  });
  const close = useEffectEvent(onClose);

  useLayoutEffect(() => {
    const move = () => placeNow();
    ref.current?.showPopover?.();
    move();
    // The opener moves when something around it grows: a text that one writes, a list that arrives.
    const sizes = new ResizeObserver(move);
    for (let part = ref.current?.parentElement; part; part = part.parentElement) sizes.observe(part);
    addEventListener('scroll', move, true);
    addEventListener('resize', move);
    // A phone's keyboard comes and goes.
    visualViewport?.addEventListener('resize', move);
    addEventListener('varno:keyboard', move);
    return () => {
      sizes.disconnect();
      removeEventListener('scroll', move, true);
      removeEventListener('resize', move);
      visualViewport?.removeEventListener('resize', move);
      removeEventListener('varno:keyboard', move);
    };
  }, [ref]);

  useEffect(() => {
    const press = ({ target }: Event) => {
      const inside = [ref.current, ref.current && openerOf(ref.current)].some((part) =>
        part?.contains(target as Node),
      );
      if (!inside) close();
    };
    // A press inside an e-mail's frame reaches this page only as a loss of the focus.
    const leave = () => document.activeElement instanceof HTMLIFrameElement && close();
    document.addEventListener('pointerdown', press, true);
    addEventListener('blur', leave);
    return () => {
      document.removeEventListener('pointerdown', press, true);
      removeEventListener('blur', leave);
    };
  }, [ref]);
}
