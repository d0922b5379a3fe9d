import { Maximize2, Minimize2 } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { IconButton } from '../ui/button.tsx';
import { translate } from '../words.ts';
import { keepFocusProps } from './keep-focus.ts';

type FullScreen<Box extends HTMLElement> = {
  isFull: boolean;
  toggle: () => void;
  /** For the box. It stays the same element, so that writing goes on where it was. */
  box: {
    ref: RefObject<Box | null>;
    popover: 'manual' | undefined;
    'data-full-screen': true | undefined;
    onKeyDown: (event: KeyboardEvent) => void;
  };
};

/** Lets a box fill the window: a long text gets all the room there is. */
export function useFullScreen<Box extends HTMLElement>(): FullScreen<Box> {
  const ref = useRef<Box>(null);
  const [isFull, setFull] = useState(false);
  useLayoutEffect(() => {
    const box = ref.current;
    if (!isFull || !box) return undefined;
    box.showPopover?.();
    // Keys would go on in what lies behind it: Escape would close a panel there.
    if (!box.contains(document.activeElement)) box.querySelector('textarea')?.focus({ preventScroll: true });
    const covered = partsBeside(box);
    for (const part of covered) part.inert = true;
    return () => {
      for (const part of covered) part.inert = false;
    };
  }, [isFull]);
  return {
    isFull,
    toggle: () => setFull(!isFull),
    box: {
      ref,
      popover: isFull ? 'manual' : undefined,
      'data-full-screen': isFull || undefined,
      onKeyDown: (event) => {
        if (event.key !== 'Escape' || !isFull || event.defaultPrevented) return;
        event.preventDefault();
        event.stopPropagation();
        setFull(false);
      },
    },
  };
}

/** All that lies behind the box, where nobody should end up with the Tab key. Toasts and dialogs stand before it. */
function partsBeside(box: HTMLElement): HTMLElement[] {
  const parts: HTMLElement[] = [];
  for (let part = box; part.parentElement; part = part.parentElement) {
    const others = part.parentElement.querySelectorAll<HTMLElement>(
      ':scope > :not([popover], dialog, [inert])',
    );
    parts.push(...[...others].filter((other) => other !== part));
  }
  return parts;
}

export function FullScreenButton({ isFull, onClick }: { isFull: boolean; onClick: () => void }) {
  return (
    <IconButton
      {...keepFocusProps}
      size="sm"
      label={isFull ? translate('Smaller') : translate('Write full screen')}
      icon={isFull ? <Minimize2 /> : <Maximize2 />}
      onClick={onClick}
    />
  );
}
