/*
 * Lists the groups an ask was sorted into, each with a checkbox, what would happen to it, and its
 * tickets on demand. The parent owns which groups are ticked and which tickets are left out, and
 * changes both through the callbacks; only the opened group is kept here. A group is known by its
 * position, which ties together options, lists and ticked, so the three must keep the same order.
 */
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import type { AskOption, AskTicketList } from '#shared/records/qimo-asks.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';
import { askTicketCount, describeOfferedSteps, optionText } from './phrases.ts';
import { AskTicketRow } from './ticket-row.tsx';

type SortGroupListProps = {
  options: readonly AskOption[];
  /** One for each option. */
  lists: readonly AskTicketList[];
  /**
   * Positions in options, not ids: reordering the options without changing this set would tick
   * other groups.
   */
  ticked: ReadonlySet<number>;
  /**
   * Ticket ids that are left out, so a ticket counts as included until it is added. The set is
   * shared by the groups: a ticket in two of them is left out of both.
   */
  unticked: ReadonlySet<string>;
  onTickGroup: (index: number) => void;
  onToggleTicket: (id: string) => void;
};

/**
 * Beside what the engine calls a group stands what happens to it: what strangers wrote may have found its way into the name.
 */
export function SortGroupList({ options, lists, ticked, unticked, ...on }: SortGroupListProps) {
  // One group at most is open; opening another closes it, and pressing the open one sets this back
  // to null.
  const [opened, setOpened] = useState<number | null>(null);
  return (
    <ul className={style.tickets} aria-label={translate('Groups to sort')}>
      {options.map((option, index) => {
        // A group whose list is absent counts as having no tickets, so it still renders, with a
        // count of 0.
        const tickets = lists[index]?.tickets ?? [];
        // What remains once the unticked tickets are taken off. With 5 tickets and 2 unticked, the
        // button reads "3 of 5" and the description speaks of 3 tickets. The group's own checkbox
        // isn't affected.
        const left = tickets.filter(({ id }) => !unticked.has(id)).length;
        const total = tickets.length;
        // One delete among the steps is enough to give the whole description the danger look.
        const deletes = option.steps.some(({ action }) => action === 'delete');
        return (
          <li key={JSON.stringify([option.label, option.steps, option.match])} className={style.group}>
            <header>
              <label>
                <input type="checkbox" checked={ticked.has(index)} onChange={() => on.onTickGroup(index)} />
                <span dir="auto">{optionText(option)}</span>
                <small className={classes(deletes && style.danger)}>
                  {describeOfferedSteps(option.steps, left)}
                </small>
              </label>
              <button
                type="button"
                className={classes(text.link, style.more)}
                aria-expanded={opened === index}
                onClick={() => setOpened(opened === index ? null : index)}
              >
                {left === total ? askTicketCount(total) : translate('{left} of {total}', { left, total })}
                <ChevronDown />
              </button>
            </header>
            {opened === index && (
              <ul
                className={style.tickets}
                aria-label={translate('Tickets: {label}', { label: optionText(option) })}
              >
                {tickets.map((ticket) => (
                  <AskTicketRow
                    key={ticket.id}
                    ticket={ticket}
                    words={option.match.words}
                    ticked={!unticked.has(ticket.id)}
                    onToggle={() => on.onToggleTicket(ticket.id)}
                  />
                ))}
              </ul>
            )}
          </li>
        );
      })}
    </ul>
  );
}
