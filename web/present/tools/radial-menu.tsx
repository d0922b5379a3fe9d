import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { ToolButton } from '#web/files/public/slides/tool-bar.tsx';
import style from './radial-menu.module.css';

type RingItem<Id extends string> = {
  id: Id;
  label: string;
  /** Shown by its icon, or by a colour. */
  icon?: ReactNode;
  swatch?: string;
};

type RadialMenuProps<Id extends string> = {
  /** Its name. */
  label: string;
  items: readonly RingItem<Id>[];
  value: Id;
  onPick: (id: Id) => void;
  /** Whoever holds this sees to it that one is open at a time. */
  open: boolean;
  onOpenChange: (open: boolean) => void;
  buttonIcon: ReactNode;
  /** What it chooses between is in use. */
  isCurrent?: boolean;
};

/** A button with a ring of choices above it, each one short move away. */
export function RadialMenu<Id extends string>(props: RadialMenuProps<Id>) {
  const { label, items, value, onPick, open, onOpenChange, buttonIcon, isCurrent } = props;
  const id = useId();
  const button = useRef<HTMLButtonElement>(null);
  const close = () => {
    onOpenChange(false);
    button.current?.focus();
  };
  return (
    <>
      <ToolButton
        ref={button}
        name={label}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={id}
        aria-pressed={isCurrent}
        onClick={() => onOpenChange(!open)}
      >
        {buttonIcon}
      </ToolButton>
      {open && (
        <Ring
          {...{ id, label, items, value }}
          placeOf={() => ringPlace(button.current?.getBoundingClientRect() ?? new DOMRect(), innerWidth)}
          onPick={(picked) => {
            onPick(picked);
            close();
          }}
          onEscape={close}
          onLeave={() => onOpenChange(false)}
        />
      )}
    </>
  );
}

const ABOVE = 92;
const RADIUS = 64;
/** Nearer to the window's edge than this, the ring moves away from it. */
const NEAR_EDGE = 80;
const ASIDE = 70;
/** Of an item. */
const SIZE = 44;

type RingPlace = { x: number; y: number; side: 'left' | 'right' | null };

/** Where the ring's middle lies, in pixels of the window. `side`: the edge that it keeps clear of. */
export function ringPlace(button: Pick<DOMRect, 'left' | 'width' | 'top'>, width: number): RingPlace {
  const x = button.left + button.width / 2;
  // In a low window it lies over its button, so that all of it can be reached.
  const y = Math.max(button.top - ABOVE, RADIUS + SIZE / 2);
  if (x < NEAR_EDGE) return { x: x + ASIDE, y, side: 'left' };
  return x > width - NEAR_EDGE ? { x: x - ASIDE, y, side: 'right' } : { x, y, side: null };
}

type RingProps<Id extends string> = Pick<RadialMenuProps<Id>, 'label' | 'items' | 'value' | 'onPick'> & {
  id: string;
  placeOf: () => RingPlace;
  /** The focus goes back to the button. */
  onEscape: () => void;
  onLeave: () => void;
};

function Ring<Id extends string>(props: RingProps<Id>) {
  const { id, label, items, value, placeOf, onPick, onEscape, onLeave } = props;
  const chosen = Math.max(
    0,
    items.findIndex((item) => item.id === value),
  );
  const [focused, setFocused] = useState(chosen);
  const layer = useRef<HTMLDivElement>(null);
  const place = useEffectEvent(() => {
    const { x, y } = placeOf();
    layer.current?.style.setProperty('--x', `${x}px`);
    layer.current?.style.setProperty('--y', `${y}px`);
  });
  const itemAt = (index: number) => layer.current?.querySelectorAll<HTMLElement>('button')[index];
  const focusFirst = useEffectEvent(() => itemAt(chosen)?.focus({ preventScroll: true }));
  const leave = useEffectEvent(onLeave);
  useLayoutEffect(() => {
    layer.current?.showPopover?.();
    place();
    focusFirst();
  }, []);
  useEffect(() => {
    const onResize = () => leave();
    addEventListener('resize', onResize);
    return () => removeEventListener('resize', onResize);
  }, []);

  function onKeyDown(event: KeyboardEvent) {
    const steps: Record<string, number> = {
      ArrowRight: focused + 1,
      ArrowDown: focused + 1,
      ArrowLeft: focused - 1,
      ArrowUp: focused - 1,
      Home: 0,
      End: items.length - 1,
    };
    const next = steps[event.key];
    if (next !== undefined) itemAt((next + items.length) % items.length)?.focus();
    else if (event.key === 'Escape' || event.key === 'Tab') onEscape();
    else return;
    // From the button, Tab leads on as ever. What is left out here would turn slides, or close the dialog.
    if (event.key !== 'Tab') event.preventDefault();
    event.stopPropagation();
  }

  return (
    // The layer beneath takes presses beside the ring: they would draw on the slide.
    <div
      ref={layer}
      popover="manual"
      className={style.layer}
      onPointerDown={(event) => {
        event.stopPropagation();
        if (event.target === event.currentTarget) onLeave();
      }}
    >
      <div id={id} role="menu" tabIndex={-1} aria-label={label} className={style.ring} onKeyDown={onKeyDown}>
        {items.map(({ id: its, label: name, icon, swatch }, index) => (
          <button
            key={its}
            type="button"
            role="menuitemradio"
            aria-checked={its === value}
            aria-label={name}
            title={name}
            tabIndex={index === focused ? 0 : -1}
            style={{ '--angle': `${(index * 360) / items.length - 90}deg` } as CSSProperties}
            onFocus={() => setFocused(index)}
            onClick={() => onPick(its)}
          >
            {swatch ? <i style={{ background: swatch }} /> : icon}
          </button>
        ))}
      </div>
    </div>
  );
}
