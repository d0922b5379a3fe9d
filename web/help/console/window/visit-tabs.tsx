/*
 * Draws the tabs of a visit as a tablist that works by click and by key. The caller holds the
 * chosen tab: both ways call onChange, and the value that comes back decides which button is
 * selected and can be reached with the Tab key.
 */
import { Files, Gauge, Inbox, type LucideIcon, Mailbox, MessageCircle, UsersRound } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef } from 'react';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import style from './window.module.css';

export type VisitTab = 'overview' | 'tickets' | 'chat' | 'files' | 'people' | 'mailboxes';

/**
 * This order is the one on screen and the one the arrow keys follow. LiveSession also takes the
 * words for its log from these labels.
 */
export const visitTabs: readonly { value: VisitTab; label: Word; Icon: LucideIcon }[] = [
  { value: 'overview', label: wordKey('Overview'), Icon: Gauge },
  { value: 'tickets', label: wordKey('Tickets'), Icon: Inbox },
  { value: 'chat', label: wordKey('Chat'), Icon: MessageCircle },
  { value: 'files', label: wordKey('Files'), Icon: Files },
  { value: 'people', label: wordKey('People'), Icon: UsersRound },
  { value: 'mailboxes', label: wordKey('Mailboxes'), Icon: Mailbox },
];

/**
 * Used for the button's id, for the pane's aria-labelledby and in a `#` selector below, so the
 * result has to stay valid in CSS.
 */
export const tabId = (tab: VisitTab) => `visit-tab-${tab}`;
export const PANE_ID = 'visit-pane';

type VisitTabsProps = {
  value: VisitTab;
  onChange: (tab: VisitTab) => void;
  /** They stand one below the other. */
  isVertical: boolean;
  /** What else there is to know before one opens it. */
  marks: Partial<Record<VisitTab, ReactNode>>;
};

export function VisitTabs({ value, onChange, isVertical, marks }: VisitTabsProps) {
  const list = useRef<HTMLDivElement>(null);
  function moveByKey(event: KeyboardEvent) {
    // In a right to left page the next tab stands to the left, so the arrows swap their steps. Up
    // and down never do.
    const isMirrored = !isVertical && document.documentElement.dir === 'rtl';
    const [forth, back] = isVertical ? ['ArrowDown', 'ArrowUp'] : ['ArrowRight', 'ArrowLeft'];
    const at = visitTabs.findIndex((tab) => tab.value === value);
    const goals: Record<string, number> = {
      [forth ?? '']: at + (isMirrored ? -1 : 1),
      [back ?? '']: at + (isMirrored ? 1 : -1),
      Home: 0,
      End: -1,
    };
    const goal = goals[event.key];
    // Wraps at both ends. With six tabs, forth from the last is 6 % 6 = 0, the first; back from
    // the first is -1 % 6 = -1, which at() reads as the last, as it does for End.
    const next = goal === undefined ? undefined : visitTabs.at(goal % visitTabs.length);
    if (!next) return;
    // Reached only for keys that move, so the arrows do not scroll the page and other keys keep
    // their usual effect.
    event.preventDefault();
    onChange(next.value);
    // All the buttons are in the page already, and one with tabIndex -1 can be focused by code, so
    // this need not wait for the next render.
    list.current?.querySelector<HTMLElement>(`#${tabId(next.value)}`)?.focus();
  }
  return (
    <div
      ref={list}
      role="tablist"
      tabIndex={-1}
      aria-label={translate('Vavado')}
      aria-orientation={isVertical ? 'vertical' : 'horizontal'}
      className={style.tabs}
      onKeyDown={moveByKey}
    >
      {visitTabs.map(({ value: tab, label, Icon }) => (
        <button
          key={tab}
          type="button"
          role="tab"
          id={tabId(tab)}
          aria-selected={tab === value}
          aria-controls={PANE_ID}
          tabIndex={tab === value ? 0 : -1}
          onClick={() => onChange(tab)}
        >
          <Icon />
          <span>{translate(label)}</span>
          {marks[tab]}
        </button>
      ))}
    </div>
  );
}
