/*
 * Lets a touch or pen pull a list row aside to uncover an archive button. Pointer events feed a
 * `Swipe` through the functions of `swipe.ts`, which decide whether it is a pull and how far the
 * row stands open. The swipe itself lives in a ref, while the distance is state because it is
 * drawn. On release the row snaps open or shut, and a click that belongs to the gesture is kept
 * from the content.
 */
import { Archive } from 'lucide-react';
import {
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { distanceAt, restingDistance, type Swipe, swipeMoved } from './swipe.ts';
import style from './swipe-row.module.css';

type SwipeRowProps = { label: string; onArchive?: () => void; className?: string; children: ReactNode };

/** A list row that a finger pulls aside to archive its channel. Without `onArchive` it is only what it holds. */
export function SwipeRow({ onArchive, ...row }: SwipeRowProps) {
  if (onArchive) return <ArchivableRow onArchive={onArchive} {...row} />;
  return row.className ? <div className={row.className}>{row.children}</div> : row.children;
}

function ArchivableRow({ label, onArchive, className, children }: SwipeRowProps & { onArchive: () => void }) {
  const row = useRef<HTMLDivElement>(null);
  const swipe = useRef<Swipe>(null);
  // Set when the finger lifts and read by the click that may follow.
  const swallowsClick = useRef(false);
  const [distance, setDistance] = useState(0);
  const [isPulled, setPulled] = useState(false);
  const isOpen = distance > 0;
  useEffect(() => {
    if (!isOpen) return undefined;
    const close = ({ target }: Event) => {
      // The archive button lies inside the row, so pressing it does not close the row before its
      // click arrives.
      if (!row.current?.contains(target as Node)) setDistance(0);
    };
    document.addEventListener('pointerdown', close);
    return () => document.removeEventListener('pointerdown', close);
  }, [isOpen]);

  const forward = () => (row.current && getComputedStyle(row.current).direction === 'rtl' ? -1 : 1);
  const begin = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
    // A pull need not be followed by a click, so a flag left over from it is cleared here;
    // otherwise the next real tap would be lost.
    swallowsClick.current = false;
    // A mouse starts no swipe, so `move` returns early for it.
    if (pointerType !== 'mouse') swipe.current = { start: { x, y }, from: distance, way: 'unknown' };
  };
  const move = ({ clientX: x, clientY: y, pointerId, currentTarget }: PointerEvent) => {
    if (!swipe.current) return;
    const before = swipe.current.way;
    swipe.current = swipeMoved(swipe.current, { x, y });
    if (swipe.current.way !== 'aside') return;
    // True just once per swipe, at the move that settles it as a pull. From then on the capture
    // brings the moves here even when the finger leaves the row.
    if (before === 'unknown') {
      setPulled(true);
      try {
        currentTarget.setPointerCapture(pointerId);
      } catch {
        // The finger has left already.
      }
    }
    setDistance(distanceAt(swipe.current, { x, y }, forward()));
  };
  // Serves both lifting and cancelling. A pull of 50 rests at 88 and one of 40 goes back to 0; a
  // scroll, a tap or a mouse press closes the row.
  const end = () => {
    const way = swipe.current?.way;
    swipe.current = null;
    setPulled(false);
    // A tap on an open row closes it.
    swallowsClick.current = way === 'aside' || (way === 'unknown' && isOpen);
    setDistance(way === 'aside' ? restingDistance(distance) : 0);
  };
  // Runs in the capture phase, before handlers in the content, so a link inside neither navigates
  // nor hears of the click.
  const click = (event: MouseEvent) => {
    if (!swallowsClick.current) return;
    swallowsClick.current = false;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div
      ref={row}
      className={classes(style.row, isOpen && style.open, isPulled && style.pulled, className)}
      style={isOpen ? ({ '--pulled': `${distance}px` } as CSSProperties) : undefined}
    >
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions, jsx-a11y/click-events-have-key-events -- the link inside is the control */}
      <div
        className={style.body}
        onPointerDown={begin}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
        onClickCapture={click}
      >
        {children}
      </div>
      <button
        type="button"
        aria-label={translate('Archive {name}', { name: label })}
        title={translate('Archive for everyone')}
        className={style.archive}
        onClick={() => {
          // Closes first, so the row does not stay open whatever `onArchive` goes on to do.
          setDistance(0);
          onArchive();
        }}
      >
        <Archive />
        {translate('Archive')}
      </button>
    </div>
  );
}
