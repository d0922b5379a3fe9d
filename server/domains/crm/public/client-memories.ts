/** What Sibbo remembers about clients. The CRM keeps it, and everybody who works there shares it. */
import { Refusal } from '#server/core/refusal.ts';
import {
  type CrmDone,
  type CrmMemory,
  crmDoneRule,
  crmMemoriesRule,
  type NewClientMemory,
} from '#shared/rules/crm-work.ts';
import type { ClientMemoriesQuery, ClientMemoryChange } from '#shared/rules/sibbo-memories.ts';
import { type Asking, askCrmFor } from './for-person.ts';

/**
 * Codes of a `Refusal` that a page passes on as its state. `needLink` throws the first one when
 * there is no link.
 */
const REASONS = ['not_connected', 'not_member', 'not_allowed'] as const;

type Page = {
  /** Whatever is not `ok` says why there is nothing. */
  state: 'ok' | 'unavailable' | (typeof REASONS)[number];
  data: CrmMemory[];
  nextCursor: string | null;
};

export async function clientMemories(person: Asking, query: ClientMemoriesQuery): Promise<Page> {
  // Leaves out what is undefined or empty, since `send` would otherwise write an undefined value
  // into the address as the word "undefined".
  const given = Object.entries(query).filter((entry): entry is [string, string] => Boolean(entry[1]));
  try {
    // Asked without `insists`, so while the CRM rests this fails at once and the page says
    // `unavailable`.
    const page = await askCrmFor(person, 'GET', 'memories', {
      query: Object.fromEntries(given),
      answer: crmMemoriesRule,
    });
    return { state: 'ok', ...page };
  } catch (error) {
    // Only refusals become a state; any other error goes on to the caller.
    if (!(error instanceof Refusal)) throw error;
    const { code } = error;
    // For example, `not_connected` stays as it is, while `crm_unreachable` is not in the list and
    // becomes `unavailable`.
    return { state: REASONS.find((one) => one === code) ?? 'unavailable', data: [], nextCursor: null };
  }
}

/** `onceAs`: the same with every attempt. */
export const saveClientMemory = (
  person: Asking,
  clientId: string,
  memory: NewClientMemory,
  onceAs: string,
): Promise<CrmDone> =>
  askCrmFor(person, 'POST', `clients/${clientId}/memories`, {
    body: memory,
    onceAs,
    answer: crmDoneRule,
    insists: true,
  });

/**
 * Without `onceAs` no idempotency key is sent, so a repeated attempt reaches the CRM as a separate
 * change.
 */
export const changeClientMemory = (
  person: Asking,
  id: string,
  change: ClientMemoryChange,
  onceAs?: string,
): Promise<CrmDone> =>
  askCrmFor(person, 'PUT', `memories/${id}`, {
    body: change,
    ...(onceAs && { onceAs }),
    answer: crmDoneRule,
    insists: true,
  });

/**
 * No rule for the answer is given: a good status is enough, and a refusal still throws.
 */
export const forgetClientMemory = (person: Asking, id: string): Promise<void> =>
  askCrmFor(person, 'DELETE', `memories/${id}`, { insists: true });
