import type { KeyboardEvent, ReactNode } from 'react';
import style from './tabs.module.css';

type TabsProps<Value extends string> = {
  tabs: readonly { value: Value; label: ReactNode; count?: number }[];
  value: Value;
  onChange: (value: Value) => void;
  /** What the tabs choose between, for those who hear the page. */
  label: string;
};

/** The caller draws the panel of the chosen tab with the id `panel-` and its value. */
export function Tabs<Value extends string>({ tabs, value, onChange, label }: TabsProps<Value>) {
  function moveByArrow(event: KeyboardEvent<HTMLElement>) {
    const along = document.documentElement.dir === 'rtl' ? 'ArrowLeft' : 'ArrowRight';
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return;
    event.preventDefault();
    const step = event.key === along ? 1 : -1;
    const now = tabs.findIndex((tab) => tab.value === value);
    const next = tabs[(now + step + tabs.length) % tabs.length];
    if (!next) return;
    onChange(next.value);
    event.currentTarget.querySelector<HTMLElement>(`[id="tab-${next.value}"]`)?.focus();
  }
  return (
    <div role="tablist" tabIndex={-1} aria-label={label} className={style.tabs} onKeyDown={moveByArrow}>
      {tabs.map((tab) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          id={`tab-${tab.value}`}
          aria-controls={`panel-${tab.value}`}
          aria-selected={tab.value === value}
          tabIndex={tab.value === value ? 0 : -1}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
          {tab.count !== undefined && <span>{tab.count}</span>}
        </button>
      ))}
    </div>
  );
}
