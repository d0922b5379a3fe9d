/*
 * Selects for who has a ticket and whom it waits on. Both offer the team members that the ticket's
 * mailbox allows, plus the person currently set even if that person is no longer among them. Like
 * the other choice controls they show what is being saved before what is stored, and send changes
 * up through `choose`. The people and the signed-in member come from shared queries, not from
 * props.
 */
import type { NamedPerson } from '#shared/records/people.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '../public/customer-label.ts';
import type { ChoiceProps } from './choices.tsx';
import { InlineSelect } from './inline-select.tsx';

export function AssigneeSelect({ ticket, saving, isSaving, choose }: ChoiceProps) {
  const { assignee, mailbox, can } = ticket;
  // Undefined for somebody without a membership, who then gets no button to take the ticket.
  const me = useMe().me.membership?.id;
  const { people, someLeftOut } = useTakers(ticket);
  // Null in `saving` means the ticket is being given to nobody, so the key is tested. A plain `??`
  // would show the old assignee again during the save.
  const chosen = 'assigneeMembershipId' in saving ? saving.assigneeMembershipId : assignee?.membershipId;
  return (
    <InlineSelect
      label={translate('With')}
      help="assign-ticket"
      value={chosen ?? ''}
      isOpen={can.discuss}
      isSaving={isSaving}
      hint={
        someLeftOut &&
        translate(
          'Only the people chosen for {mailbox} can be given its tickets. An Owner or Administrator adds people in Settings, Mailboxes.',
          { mailbox: mailbox?.name ?? translate('this mailbox') },
        )
      }
      beside={
        can.discuss &&
        me &&
        chosen !== me && (
          <PlainButton
            className={classes(text.link, text.small)}
            disabled={isSaving}
            onClick={({ currentTarget }) => {
              // The button goes at once.
              currentTarget.closest<HTMLElement>('section[tabindex]')?.focus({ preventScroll: true });
              // This puts the person's own id into `saving`, which makes `chosen` equal `me` and
              // removes the button on the next render. That is why the focus has to move to the
              // panel before this call.
              choose({ assigneeMembershipId: me });
            }}
          >
            {translate('Take it')}
          </PlainButton>
        )
      }
      onChoose={(id) => choose({ assigneeMembershipId: id || null })}
    >
      <option value="">{translate('Nobody yet')}</option>
      <PersonOptions people={people} current={assignee} />
    </InlineSelect>
  );
}

export function WaitingOnSelect({ ticket, saving, isSaving, choose }: ChoiceProps) {
  const { internal, customer, client, waitingOn, can } = ticket;
  const { people } = useTakers(ticket);
  const person = waitingOn?.kind === 'member' ? waitingOn.person : null;
  // Customer, client and members share one select, so its value is either a kind or a membership
  // id. Empty means that nothing has been set yet.
  const saved = person?.membershipId ?? waitingOn?.kind ?? '';
  const chosen = saving.waitingOn;
  // A member is shown by id and the others by kind. If nothing is stored and the customer is
  // picked, the value goes from '' to 'customer' at once, and the "Choose…" option, which exists
  // just for '', disappears.
  const value = chosen?.kind === 'member' ? chosen.membershipId : (chosen?.kind ?? saved);
  return (
    <InlineSelect
      label={translate('Waiting on')}
      value={value}
      isOpen={can.discuss}
      isSaving={isSaving}
      onChoose={(on) => {
        // The two fixed words are sorted out first; whatever else arrives is taken for a
        // membership id.
        if (on === 'customer' || on === 'client') choose({ waitingOn: { kind: on } });
        else choose({ waitingOn: { kind: 'member', membershipId: on } });
      }}
    >
      {value === '' && <option value="">{translate('Choose…')}</option>}
      {!internal && (
        <option value="customer">
          {translate('The customer')}
          {customer && ` (${customerLabel(ticket)})`}
        </option>
      )}
      {!internal && client && (
        <option value="client">{translate('The client ({name})', { name: client.name })}</option>
      )}
      <optgroup label={translate('Someone on the team')}>
        <PersonOptions people={people} current={person} />
      </optgroup>
    </InlineSelect>
  );
}

/** Who can be given the ticket, and whether its mailbox leaves anybody out. */
function useTakers({ mailboxPeople }: Pick<Ticket, 'mailboxPeople'>) {
  // Guests are dropped before the comparison below, so they do not count as left out.
  const team = usePeople().data?.filter(({ guest }) => !guest) ?? [];
  // Without a list the mailbox is open to the whole team. An empty list is different: it lets
  // nobody through.
  const people = team.filter(({ membershipId }) => mailboxPeople?.includes(membershipId) ?? true);
  // With 5 on the team and 3 allowed, `someLeftOut` is true and the hint appears. While the people
  // load both are 0, so it stays hidden.
  return { people, someLeftOut: people.length < team.length };
}

/** `current` is listed in any case: they may have left, or lost the mailbox. */
function PersonOptions({ people, current }: { people: readonly NamedPerson[]; current: NamedPerson | null }) {
  const me = useMe().me.membership?.id;
  // With nobody set this is false as well, which is why `current` is checked again before it is
  // added.
  const isListed = people.some(({ membershipId }) => membershipId === current?.membershipId);
  return [...(current && !isListed ? [current] : []), ...people].map(({ membershipId, name }) => (
    <option key={membershipId} value={membershipId}>
      {membershipId === me ? translate('{name} (you)', { name }) : name}
    </option>
  ));
}
