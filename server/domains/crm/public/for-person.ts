/** Asks the CRM for one person, who gets and does what their role there allows: see `#shared/rules/crm-work.ts`. */
import type { Member } from '#server/core/accounts.ts';
import { askCrm } from './ask.ts';
import { needLink } from './link.ts';

export type Asking = Pick<Member, 'organizationId' | 'userId'>;

export const byPerson = ({ userId }: Asking): { byUserId: string } => ({ byUserId: userId });

export function askCrmFor<Answer = void>(
  person: Asking,
  method: Parameters<typeof askCrm>[1],
  path: string,
  { query, ...question }: NonNullable<Parameters<typeof askCrm<Answer>>[3]> = {},
): Promise<Answer> {
  return askCrm(needLink(person.organizationId), method, path, {
    ...question,
    query: { ...query, ...byPerson(person) },
  });
}

/** Takes back what was done there under the key. Refuses where somebody has changed it since. */
export const takeBackInCrm = (person: Asking, onceAs: string): Promise<void> =>
  askCrmFor(person, 'DELETE', `done/${onceAs}`, { insists: true });
