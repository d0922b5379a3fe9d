import type { NamedPerson } from '#shared/records/people.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';

/** Who can be given the ticket, and whether its mailbox leaves anybody out. */
export function useTakers({ mailboxPeople }: Pick<Ticket, 'mailboxPeople'>) {
  const team = usePeople().data?.filter(({ guest }) => !guest) ?? [];
  const people = team.filter(({ membershipId }) => mailboxPeople?.includes(membershipId) ?? true);
  return { people, someLeftOut: people.length < team.length };
}

type PersonOptionsProps = { people: readonly NamedPerson[]; current: NamedPerson | null };

/** `current` is listed in any case: they may have left, or lost the mailbox. */
export function PersonOptions({ people, current }: PersonOptionsProps) {
  const me = useMe().me.membership?.id;
  const isListed = people.some(({ membershipId }) => membershipId === current?.membershipId);
  return [...(current && !isListed ? [current] : []), ...people].map(({ membershipId, name }) => (
    <option key={membershipId} value={membershipId}>
      {membershipId === me ? translate('{name} (you)', { name }) : name}
    </option>
  ));
}
