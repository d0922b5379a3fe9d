import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import style from './tabs.module.css';

type TabsProps<Value extends string> = {
  tabs: readonly {
    value: Value;
    label: ReactNode;
    count?: number | string | undefined /** Where label and count do not say enough. */;
    name?: string | undefined;
  }[];
  value: Value;
  onChange: (value: Value) => void;
  /** What the tabs choose between, for those who hear the page. */
  label: string;
};

/** So much of the next tab shows, too. */
const PEEK = 28;

/** On a narrow screen they do not all fit. The page itself stays where it is: they may stand far below. */
function bringInto(list: Element, tab: Element): void {
  const [room, its] = [list.getBoundingClientRect(), tab.getBoundingClientRect()];
  const hidden = Math.min(0, its.left - PEEK - room.left) || Math.max(0, its.right + PEEK - room.right);
  if (hidden !== 0) list.scrollLeft += hidden;
}

/** The caller draws the panel of the chosen tab with the id `panel-` and its value. */
export function Tabs<Value extends string>({ tabs, value, onChange, label }: TabsProps<Value>) {
  // What is shown may have no tab. The keyboard then reaches the first.
  const chosen = tabs.findIndex((tab) => tab.value === value);
  const reached = Math.max(chosen, 0);

  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const tab = list.current?.querySelector(`[id="tab-${value}"]`);
    if (list.current && tab) bringInto(list.current, tab);
  }, [value]);

  function moveByArrow(event: KeyboardEvent<HTMLElement>) {
    const along = document.documentElement.dir === 'rtl' ? 'ArrowLeft' : 'ArrowRight';
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    event.preventDefault();
    const step = event.key === along ? 1 : -1;
    const next = tabs[(reached + step + tabs.length) % tabs.length];
    if (!next) return;
    onChange(next.value);
    event.currentTarget.querySelector<HTMLElement>(`[id="tab-${next.value}"]`)?.focus();
  }
  return (
    <div
      ref={list}
      role="tablist"
      tabIndex={-1}
      aria-label={label}
      className={style.tabs}
      onKeyDown={moveByArrow}
    >
      {tabs.map((tab, place) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          id={`tab-${tab.value}`}
          aria-label={tab.name}
          aria-controls={`panel-${tab.value}`}
          aria-selected={place === chosen}
          tabIndex={place === reached ? 0 : -1}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
          {tab.count !== undefined && <span>{tab.count}</span>}
        </button>
      ))}
    </div>
  );
}
