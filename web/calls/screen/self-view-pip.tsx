import { type CSSProperties, type ReactNode, useState } from 'react';
import { type Corner, useDragToCorner } from './drag-to-corner.ts';
import style from './self-view-pip.module.css';

type SelfViewPipProps = { label: string; tint?: CSSProperties; onTap: () => void; children: ReactNode };

/** A small picture over a large one. It goes into any corner, and a tap changes the two. */
export function SelfViewPip({ label, tint, onTap, children }: SelfViewPipProps) {
  const [corner, setCorner] = useState<Corner>('tr');
  const drag = useDragToCorner(corner, setCorner, onTap);
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      className={style.pip}
      {...drag}
      style={{ ...tint, ...drag.style }}
      // Pointers are heard above; this is the keyboard.
      onClick={({ detail }) => detail === 0 && onTap()}
    >
      {children}
    </button>
  );
}
