import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react';
import { classes } from '../look/classes.ts';
import menu from '../ui/menu.module.css';
import { placeBeside } from '../ui/place-beside.ts';
import { useFloating } from '../ui/use-floating.ts';
import style from './compose-box.module.css';

export type Suggestions = {
  /** The first one is active again, after every change of the text. */
  restart: () => void;
  /** Tells whether the key was for the list. */
  onKeyDown: (event: KeyboardEvent) => boolean;
  /** Tells readers of the page about the list, for the text box. */
  attributes: object;
  list: ReactNode;
  /** How many there are, to be read out. */
  status: string;
};

type Options<Item> = {
  /** Of the list. */
  label: string;
  keyOf: (item: Item) => string;
  row: (item: Item) => ReactNode;
  onPick: (item: Item) => void;
  onClose: () => void;
  status: (count: number) => string;
};

/** Offers something while somebody types, for as long as there are items. The text box keeps the focus. */
export function useSuggestions<Item>(items: readonly Item[], options: Options<Item>): Suggestions {
  const id = useId();
  const [active, setActive] = useState(0);
  const restart = () => setActive(0);
  const rowId = (index: number) => `${id}-${index}`;

  function onKeyDown(event: KeyboardEvent): boolean {
    const item = items[active];
    if (item === undefined || event.nativeEvent.isComposing) return false;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setActive((active + step + items.length) % items.length);
    else if (event.key === 'Enter' || event.key === 'Tab') options.onPick(item);
    else if (event.key === 'Escape') options.onClose();
    else return false;
    event.preventDefault();
    return true;
  }
  if (items.length === 0) return { restart, onKeyDown, attributes: {}, list: null, status: '' };
  return {
    restart,
    onKeyDown,
    attributes: {
      'aria-autocomplete': 'list',
      'aria-haspopup': 'listbox',
      'aria-controls': id,
      'aria-activedescendant': rowId(active),
    },
    list: <List {...{ id, items, active, rowId }} {...options} />,
    status: options.status(items.length),
  };
}

type ListProps<Item> = Options<Item> & {
  id: string;
  items: readonly Item[];
  active: number;
  rowId: (index: number) => string;
};

function List<Item>({ id, items, active, rowId, label, keyOf, row, onPick, onClose }: ListProps<Item>) {
  const ref = useRef<HTMLDivElement>(null);
  useFloating(ref, (list, box) => placeBeside(list, box, { align: 'left', up: false }), onClose);
  return (
    <div
      ref={ref}
      id={id}
      role="listbox"
      popover="manual"
      aria-label={label}
      className={classes(menu.menu, style.suggestions)}
    >
      {items.map((item, index) => (
        <div
          key={keyOf(item)}
          id={rowId(index)}
          role="option"
          tabIndex={-1}
          aria-selected={index === active}
          onMouseDown={(event) => {
            event.preventDefault();
            onPick(item);
          }}
        >
          {row(item)}
        </div>
      ))}
    </div>
  );
}
