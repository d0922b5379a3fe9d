import { useVisitThread } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';

/** What a fix would act on. `since`: when it was known whether the ticket is in Trash. */
export type Selection =
  | { kind: 'ticket'; id: string; trashed: boolean; since: number }
  | { kind: 'mailbox'; id: string; name: string }
  | { kind: 'device'; id: string; label: string; personFirstName: string };

export type SelectionProps = {
  scope: VisitScope;
  selection: Selection | null;
  onSelect: (selection: Selection | null) => void;
};

/** As it stands now: the organization may have moved the ticket itself. */
export function useSelectionNow(scope: VisitScope, selection: Selection | null): Selection | null {
  const ticket = selection?.kind === 'ticket' ? selection : null;
  const { data, dataUpdatedAt } = useVisitThread(scope, ticket?.id ?? null);
  if (!ticket || !data || dataUpdatedAt <= ticket.since) return selection;
  return { ...ticket, trashed: data.ticket.deletedAt !== null };
}
