/*
 * Draws the sidebar's edge as a focusable separator and turns drags, keys and a double-click into
 * widths for `onChange`. It holds no width itself: what it asks for goes out unclamped, and the
 * `width` that the caller passes back is the base of the next key step or drag.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { translate } from '#web/foundation/words.ts';
import style from './sidebar-resize-handle.module.css';
import {
  sidebarDefaultWidth,
  sidebarMaxWidth,
  sidebarMinWidth,
  sidebarWidthLimit,
  sidebarWidthStep,
} from './sidebar-width.ts';

type Props = { width: number; onChange: (width: number) => void };

/** 1 where the sidebar stands at the left and grows to the right, -1 where it is the other way round. */
const outwards = () => (document.documentElement.dir === 'rtl' ? -1 : 1);

const markPage = (resizing: boolean) => document.documentElement.classList.toggle('side-resizing', resizing);

export function SidebarResizeHandle({ width, onChange }: Props) {
  const start = useRef<{ x: number; width: number }>(null);

  function startDrag(event: PointerEvent<HTMLElement>) {
    // With the pointer captured, moves and the release still arrive here when the pointer has left
    // the handle.
    event.currentTarget.setPointerCapture(event.pointerId);
    // Moves are measured from this point and not from the move before, so a width that the caller
    // has clamped meanwhile adds no drift. From 268 at x 100, a move to 130 asks for 298, or for
    // 238 where `outwards` is -1.
    start.current = { x: event.clientX, width };
    markPage(true);
  }
  function drag({ clientX }: PointerEvent) {
    if (start.current) onChange(start.current.width + (clientX - start.current.x) * outwards());
  }
  function endDrag() {
    start.current = null;
    markPage(false);
  }

  function resizeByKey(event: KeyboardEvent) {
    const step = sidebarWidthStep * outwards();
    const widths: Record<string, number> = {
      ArrowRight: width + step,
      ArrowLeft: width - step,
      Home: sidebarMinWidth,
      End: sidebarMaxWidth,
    };
    const next = widths[event.key];
    if (next === undefined) return;
    // Only for keys found in `widths`: Tab and the rest keep what the browser does with them.
    event.preventDefault();
    onChange(next);
  }

  return (
    <div
      role="separator"
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- one that can be moved is a control
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={translate('Sidebar width')}
      aria-valuenow={width}
      aria-valuemin={sidebarMinWidth}
      aria-valuemax={sidebarWidthLimit()}
      title={translate('Drag to make the sidebar wider or narrower. Double-click to reset.')}
      className={style.handle}
      onPointerDown={startDrag}
      onPointerMove={drag}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      onKeyDown={resizeByKey}
      onDoubleClick={() => onChange(sidebarDefaultWidth)}
    />
  );
}
