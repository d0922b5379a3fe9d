/*
 * Draws the bar above the inbox list: the search box, the menus that narrow the list, and the
 * button that starts picking. No filter is kept here; the current ones are read from `place` and a
 * new one goes out through `change`. Whose tickets to show works differently: that choice is saved
 * for the person, and `who` in the place is emptied so that the saved choice decides.
 */
import { Fragment, type ReactNode, useState } from 'react';
import type { InboxWhose } from '#shared/records/tickets.ts';
import type { WhoseChoice } from '#shared/vocabulary/tickets.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { isComing, useCategories, useMailboxes } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { SelectButton } from '../picking/select-button.tsx';
import { ChoosePeopleDialog } from './choose-people-dialog.tsx';
import style from './filter-bar.module.css';
import { PickMenu } from './pick-menu.tsx';
import type { ChangePlace, InboxFilter, InboxPlace } from './place.ts';
import { SearchBox } from './search-box.tsx';
import { mailboxLabelOf } from './ticket-list.tsx';
import { useSaveWhose } from './use-save-whose.ts';
import { isTicketView, type Whose } from './views.ts';

type FilterBarProps = {
  place: InboxPlace;
  saved: InboxWhose | undefined;
  change: ChangePlace;
  isListComing: boolean;
  /** Starts picking tickets, where there are some. */
  onSelect?: () => void;
};

/** Words have the search box; the other two come by links, and notices above the list take them away. */
type FilterWithoutMenu = 'q' | 'match' | 'client';

export function FilterBar(props: FilterBarProps) {
  const { place, saved, change, isListComing, onSelect } = props;
  const { view, whose, filters } = place;
  const isTickets = isTicketView(view);
  const [ofCategories, ofMailboxes] = [useCategories(), useMailboxes()];
  const { data: categories = [] } = ofCategories;
  const { data: mailboxes = [] } = ofMailboxes;
  // Affects only a style on the menus. The bar is drawn meanwhile with whatever is already known.
  const areComing = isListComing || isComing(ofCategories) || isComing(ofMailboxes);
  // Whoever manages them also has those in which they see no tickets.
  const shown = mailboxes.filter(({ id, youSee }) => youSee || id === filters.mailbox);
  // The type asks for an entry for each filter that is not in `FilterWithoutMenu`, so a new filter
  // does not compile until it has a menu here or is listed there. An entry that is false draws
  // nothing: categories need a ticket view and at least one category, mailboxes need more than one
  // to choose from.
  const menus: Record<Exclude<InboxFilter, FilterWithoutMenu>, ReactNode> = {
    category: isTickets && categories.length > 0 && (
      <PickMenu
        label={translate('Category')}
        value={filters.category}
        options={withAll(categories)}
        onPick={(category) => change({ category })}
      />
    ),
    mailbox: shown.length > 1 && (
      <PickMenu
        label={translate('Mailbox')}
        value={filters.mailbox}
        options={withAll(
          shown.map((mailbox) => ({
            id: mailbox.id,
            name: mailboxLabelOf({ mailbox }, mailboxes) ?? mailbox.name,
          })),
        )}
        onPick={(mailbox) => change({ mailbox })}
      />
    ),
  };
  return (
    <div className={style.bar}>
      <SearchBox search={filters.q} onSearch={(q) => change({ q, match: '' })} />
      <div className={classes(style.picks, areComing && style.coming)}>
        {isTickets && <WhoseMenu whose={whose} saved={saved} change={change} />}
        {Object.entries(menus).map(([filter, menu]) => (
          <Fragment key={filter}>{menu}</Fragment>
        ))}
        {onSelect && <SelectButton onSelect={onSelect} />}
      </div>
    </div>
  );
}

/**
 * The empty value means that the filter is off, so picking “All” clears it through the same
 * `onPick` as any other choice.
 */
const withAll = (things: readonly { id: string; name: string }[]) => [
  { value: '', label: translate('All') },
  ...things.map(({ id, name }) => ({ value: id, label: name })),
];

function WhoseMenu({ whose, saved, change }: { whose: Whose; saved?: InboxWhose; change: ChangePlace }) {
  const [isChoosing, setChoosing] = useState(false);
  const save = useSaveWhose();
  // `whose` can also be the membership id of one person, which an address may name.
  const isChoice = ['me', 'none', 'all', 'people'].includes(whose);
  // The last two rows exist only while they are the current value, so that the menu has a row for
  // what is shown. With a membership id as `whose`, the rows are the three fixed ones and
  // “Someone’s”.
  const options: { value: Whose; label: string }[] = [
    { value: 'me', label: translate('Mine') },
    { value: 'none', label: translate('Not given to anyone') },
    { value: 'all', label: translate('Everyone’s|tickets') },
    ...(whose === 'people' ? [{ value: whose, label: chosenPeopleLabel(saved) }] : []),
    ...(isChoice ? [] : [{ value: whose, label: translate('Someone’s') }]),
  ];
  return (
    <>
      <PickMenu
        label={translate('Whose')}
        value={whose}
        options={options}
        onPick={(choice) => {
          // A person named in the address would win over the saved choice, so `who` is emptied as
          // well as the new choice saved.
          change({ who: '' });
          save.mutate({ whose: choice as WhoseChoice, people: [], unassigned: false });
        }}
        more={(close) => (
          <>
            <hr />
            <button
              type="button"
              role="menuitem"
              onClick={() => {
                // The dialog is drawn beside the menu and not inside it, so it stays when the menu
                // closes.
                close();
                setChoosing(true);
              }}
            >
              {translate('Choose people…')}
            </button>
          </>
        )}
      />
      {whose === 'people' && (
        <Button variant="ghost" size="sm" onClick={() => setChoosing(true)}>
          {translate('Change people')}
        </Button>
      )}
      {isChoosing && (
        <ChoosePeopleDialog
          saved={saved}
          onSaved={() => change({ who: '' })}
          onClose={() => setChoosing(false)}
        />
      )}
    </>
  );
}

/**
 * The unassigned tickets count as one more choice. Ben alone gives “Ben”; only the unassigned ones
 * give “1 chosen”, as there is no name to show; two people and the unassigned ones give “3
 * chosen”.
 */
export function chosenPeopleLabel(saved: InboxWhose | undefined): string {
  if (!saved) return translate('Chosen people');
  const count = saved.people.length + (saved.unassigned ? 1 : 0);
  const [person] = saved.people;
  if (count === 1 && person) return person.name;
  return count === 1 ? translate('1 chosen') : translate('{count} chosen', { count });
}
