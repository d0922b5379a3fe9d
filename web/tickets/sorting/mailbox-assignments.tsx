/*
 * Lets each mailbox say who takes its new tickets. A change first goes into a map of pending
 * choices by mailbox id, which is shown ahead of the stored one. A choice that is complete is then
 * saved at once; an incomplete one stays in the map until its people are picked. When a save ends,
 * well or badly, its entry is removed and the mailbox shows what the query cache holds.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox, MailboxAssignment } from '#shared/records/mailboxes.ts';
import type { Person } from '#shared/records/people.ts';
import {
  ASSIGNMENT_MODE_LABELS,
  ASSIGNMENT_MODES,
  type AssignmentMode,
} from '#shared/vocabulary/mailboxes.ts';
import { useMailboxes } from '#web/foundation/queries.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveAssignment } from './queries.ts';
import style from './sorting.module.css';

/**
 * Stands in for a mailbox that has no assignment of its own.
 */
const AS_THE_ORGANIZATION: MailboxAssignment = { mode: 'vavado', people: [], person: null };

/**
 * "share_evenly" needs at least one person and "one" needs its person; other modes are complete by
 * themselves. So { mode: 'one', people: [], person: null } is not whole, and with a person it is.
 */
const isWhole = ({ mode, people, person }: MailboxAssignment) =>
  (mode !== 'share_evenly' || people.length > 0) && (mode !== 'one' || person !== null);

/** Who takes the new tickets of each mailbox. A choice that lacks its people waits on the page until it has them. */
export function MailboxAssignments({ people }: { people: readonly Person[] }) {
  const { data: mailboxes = [] } = useMailboxes();
  const toast = useToast();
  // By mailbox id, so an unfinished choice on one mailbox survives a save on another.
  const [pending, setPending] = useState<Readonly<Record<string, MailboxAssignment>>>({});
  const saving = useMutation({
    // saveAssignment writes the answer into the cached mailboxes before it resolves. Hence the
    // pending entry can go right after, without the old choice flashing up.
    mutationFn: ({ id, choice }: { id: string; choice: MailboxAssignment }) => saveAssignment(id, choice),
    onSuccess: () => toast(translate('Saved')),
    // What could not be saved does not look as if it held.
    onSettled: (_, __, { id }) => setPending(({ [id]: _over, ...others }) => others),
  });
  // The list defaults to empty, so this covers loading as well as having no mailboxes.
  if (mailboxes.length === 0) return null;

  // Stores before it checks, since the select is controlled: without the pending entry, an
  // incomplete choice would jump back and the fields for its people would never appear.
  function choose(id: string, choice: MailboxAssignment) {
    setPending((others) => ({ ...others, [id]: choice }));
    if (!isWhole(choice)) return;
    // While this runs, the selects of all mailboxes are disabled, so saves do not overlap.
    saving.mutate({ id, choice });
  }
  return (
    <section className={style.part} aria-labelledby="per-mailbox">
      <h3 id="per-mailbox">{translate('Per mailbox')}</h3>
      <ErrorNotice error={saving.error} />
      {mailboxes.map((mailbox) => (
        <MailboxChoice
          key={mailbox.id}
          mailbox={mailbox}
          people={takersOf(mailbox, people)}
          choice={pending[mailbox.id] ?? mailbox.assignment ?? AS_THE_ORGANIZATION}
          disabled={saving.isPending}
          onChange={(choice) => choose(mailbox.id, choice)}
        />
      ))}
      <p className={fields.hint}>
        {translate(
          'Sorting rules run first. A mailbox’s choice applies only when no rule gave the ticket to someone. Only people who see the mailbox are offered; someone who loses access drops out.',
        )}
      </p>
    </section>
  );
}

/**
 * Who can be offered: people who work with tickets and, if access is "chosen", are on the
 * mailbox's own list. With people m1 and m2 both working with tickets and a list of ["m2"], only
 * m2 remains. If that list is missing, nobody does.
 */
const takersOf = ({ access, people: chosen }: Mailbox, people: readonly Person[]): Person[] =>
  people.filter(
    ({ membershipId, worksWithTickets }) =>
      worksWithTickets && (access !== 'chosen' || (chosen?.includes(membershipId) ?? false)),
  );

type MailboxChoiceProps = {
  mailbox: Mailbox;
  people: readonly Person[];
  choice: MailboxAssignment;
  disabled: boolean;
  onChange: (choice: MailboxAssignment) => void;
};

/**
 * Keeps no state: each change goes up as a complete MailboxAssignment, and the choice comes back
 * down through props.
 */
function MailboxChoice({ mailbox, people, choice, disabled, onChange }: MailboxChoiceProps) {
  const { mode, people: ticked, person } = choice;
  const needsPeople = mode === 'share_evenly' || mode === 'one';
  return (
    <div role="group" aria-label={mailbox.name} className={style.mailbox}>
      <p>
        <b dir="auto">{mailbox.name}</b> <span dir="ltr">{mailbox.address}</span>
      </p>
      <Select
        label={translate('New tickets go to')}
        disabled={disabled}
        value={mode}
        onKeyDown={openByKeys}
        onChange={({ target }) => {
          const next = target.value as AssignmentMode;
          // Carries over only what the new mode uses. Going from "share_evenly" with m1 ticked to
          // "one" gives no people and no person, so nothing is saved until someone is picked.
          // Going to a mode without people clears both and saves straight away.
          onChange({
            mode: next,
            people: next === 'share_evenly' ? ticked : [],
            person: next === 'one' ? person : null,
          });
        }}
      >
        {ASSIGNMENT_MODES.map((value) => (
          <option key={value} value={value}>
            {translate(ASSIGNMENT_MODE_LABELS[value])}
          </option>
        ))}
      </Select>
      {needsPeople && people.length === 0 && (
        <p className={fields.hint}>
          {translate('Nobody sees this mailbox yet, so there is nobody to give its tickets to.')}
        </p>
      )}
      {mode === 'share_evenly' && people.length > 0 && (
        <>
          <PeopleTicks
            legend={translate('Who takes them')}
            people={people}
            ticked={ticked}
            disabled={disabled}
            onChange={(next) => onChange({ mode, people: next, person: null })}
          />
          {ticked.length === 0 && (
            <p className={fields.hint}>
              {translate('Tick at least one person. Until then this mailbox keeps its old setting.')}
            </p>
          )}
        </>
      )}
      {mode === 'one' && people.length > 0 && (
        <Select
          label={translate('Person')}
          disabled={disabled}
          hint={
            person === null && translate('Choose someone. Until then this mailbox keeps its old setting.')
          }
          value={person ?? ''}
          onKeyDown={openByKeys}
          onChange={({ target }) => onChange({ mode, people: [], person: target.value || null })}
        >
          <option value="">{translate('Choose someone')}</option>
          {people.map(({ membershipId, name }) => (
            <option key={membershipId} value={membershipId}>
              {name}
            </option>
          ))}
        </Select>
      )}
    </div>
  );
}
