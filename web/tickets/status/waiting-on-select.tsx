/*
 * Describes whom a ticket waits on as a single string for a select, and turns such a string back
 * into a change for the caller. The string is either the word for the customer or the client, or
 * the membership id of a colleague. A choice not saved yet goes before the one stored in the
 * ticket.
 */
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '../labels.ts';
import { InlineSelect } from './inline-select.tsx';
import { PersonOptions, useTakers } from './people-options.tsx';

/**
 * Taken from the change type, so both stay in step.
 */
type WaitsOn = TicketChange['waitingOn'];

type WaitingOnSelectProps = {
  ticket: Ticket;
  /** What was just chosen and is not saved yet. */
  saving: WaitsOn;
  disabled: boolean;
  /**
   * `NonNullable` means that a choice always names someone; it cannot be emptied from here.
   */
  onChoose: (change: { waitingOn: NonNullable<WaitsOn> }) => void;
};

export function WaitingOnSelect({ ticket, saving, disabled, onChoose }: WaitingOnSelectProps) {
  const { internal, customer, client, waitingOn } = ticket;
  const { people } = useTakers(ticket);
  // Kept as a person, not just an id, so that the options can still list somebody who is no longer
  // among the takers.
  const person = waitingOn?.kind === 'member' ? waitingOn.person : null;
  // For a member this is the id, for the others the kind, and '' if nothing is stored.
  const saved = person?.membershipId ?? waitingOn?.kind ?? '';
  // A pending member shows by id. With no pending choice, both steps fall through to `saved`.
  const value = saving?.kind === 'member' ? saving.membershipId : (saving?.kind ?? saved);
  return (
    <InlineSelect
      label={translate('Waiting on')}
      value={value}
      disabled={disabled}
      onChoose={(chosen) =>
        onChoose({
          waitingOn:
            chosen === 'customer' || chosen === 'client'
              ? { kind: chosen }
              : { kind: 'member', membershipId: chosen },
        })
      }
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
