import {
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import style from './menu.module.css';
import { placeBeside, type Side } from './place-beside.ts';
import { useFloating } from './use-floating.ts';

/** What the caller's button needs to open the menu. */
export type MenuTrigger = {
  id: string;
  'aria-expanded': boolean;
  'aria-haspopup': 'menu';
  'aria-controls': string;
  onClick: () => void;
};

type MenuProps = Partial<Side> & {
  trigger: (attributes: MenuTrigger) => ReactNode;
  /** Buttons and links with the role `menuitem`; `data-danger` marks one that destroys something. */
  items: (close: () => void) => ReactNode;
};

/** A menu that opens beside its button, above everything else on the page. */
export function Menu({ trigger, items, align = 'right', up = false }: MenuProps) {
  const [open, setOpen] = useState(false);
  const id = useId();
  const buttonId = `${id}-button`;
  return (
    <>
      {trigger({
        id: buttonId,
        'aria-expanded': open,
        'aria-haspopup': 'menu',
        'aria-controls': id,
        onClick: () => setOpen(!open),
      })}
      {open && <MenuList {...{ id, buttonId, items, align, up }} onClose={() => setOpen(false)} />}
    </>
  );
}

const ENABLED = '[role^="menuitem"]:not([aria-disabled="true"], :disabled)';

type MenuListProps = Side & {
  id: string;
  buttonId: string;
  items: MenuProps['items'];
  onClose: () => void;
};

function MenuList({ id, buttonId, items, align, up, onClose }: MenuListProps) {
  const ref = useRef<HTMLDivElement>(null);
  useFloating(ref, (list, button) => placeBeside(list, button, { align, up }), onClose);

  // Words begin at one edge, with an icon before them or without.
  useLayoutEffect(() => {
    const items = [...(ref.current?.querySelectorAll('[role^="menuitem"]') ?? [])];
    const hasIcons = items.some(({ firstChild }) => firstChild instanceof SVGElement);
    for (const item of items)
      item.toggleAttribute('data-indented', hasIcons && item.firstChild instanceof Text);
  });

  useEffect(() => {
    const list = ref.current;
    const chosen = list?.querySelector<HTMLElement>('[aria-checked="true"]');
    (chosen ?? list?.querySelector<HTMLElement>(ENABLED) ?? list)?.focus({ preventScroll: true });
  }, []);

  /** The focus goes back to the button, unless the chosen item has sent it elsewhere. */
  function close() {
    const button = document.getElementById(buttonId);
    if (document.activeElement?.closest('[role="menu"]')) button?.focus();
    onClose();
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const enabled = [...event.currentTarget.querySelectorAll<HTMLElement>(ENABLED)];
    const now = enabled.indexOf(document.activeElement as HTMLElement);
    const goals: Record<string, number> = {
      ArrowDown: now + 1,
      ArrowUp: now < 0 ? -1 : now - 1,
      Home: 0,
      End: -1,
    };
    const goal = goals[event.key];
    if (goal !== undefined) {
      event.preventDefault();
      enabled.at(goal % enabled.length)?.focus();
    } else if (event.key === 'Escape') {
      // Also keeps a dialog around the menu open.
      event.preventDefault();
      close();
    } else if (event.key === 'Tab') {
      // The browser moves on from the button, past the items.
      close();
      event.currentTarget.hidePopover?.();
    }
  }

  return (
    <div
      ref={ref}
      id={id}
      role="menu"
      popover="manual"
      tabIndex={-1}
      aria-labelledby={buttonId}
      className={style.menu}
      onKeyDown={onKeyDown}
      onClickCapture={(event) => {
        if ((event.target as Element).closest('[aria-disabled="true"]')) event.stopPropagation();
      }}
    >
      {items(close)}
    </div>
  );
}
