/** The page "Sibbo’s memory". */
import { write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import {
  changeClientMemory,
  clientMemories,
  forgetClientMemory,
} from '#server/domains/crm/public/client-memories.ts';
import { needLink } from '#server/domains/crm/public/link.ts';
import type { ClientMemoryPage } from '#shared/records/sibbo.ts';
import { id } from '#shared/rules/form.ts';
import {
  clientMemoriesQuery,
  clientMemoryChangeRule,
  ownMemoryRule,
  restoreNoticedRule,
} from '#shared/rules/sibbo-memories.ts';
import { addMemory, forget, memoriesOf, ownMemory, restore, rewriteMemory } from './memories.ts';

/**
 * Shared by the rules below, also by those that take a body but no memory.
 */
const can = 'everyone';
/**
 * PATCH and DELETE share this, so both have `ownMemory` look up what `:memory` stands for, and
 * their handlers work on the `memory.id` of what it found instead of the text from the address.
 */
const onMemory = { can, sees: { memory: ownMemory } } as const;

/** The CRM decides who may change it. */
const clientMemory: Finder<string> = (given, { organizationId }) => {
  // Comes before the id is looked at, so without a link even a malformed id is refused for want of
  // the link.
  needLink(organizationId);
  // Only the form is checked here. `safeParse` reports instead of throwing, so a malformed id ends
  // as "not found" and not as a parse error.
  if (!id.safeParse(given).success) throw notFound('Sibbo has forgotten this already.');
  return given;
};
/**
 * Unlike `onMemory`, this hands the handlers the bare id, which is why they pass on `memory` and
 * not `memory.id`.
 */
const onClientMemory = { can, sees: { memory: clientMemory } } as const;

export const memoryRoutes = [
  route('GET', '/sibbo/agent/memories', {}, ({ member }) => ({ data: memoriesOf(member) })),
  route('POST', '/sibbo/agent/memories', { can, body: ownMemoryRule }, ({ member, body }) =>
    write(() => addMemory(member, body.text)),
  ),
  route(
    'PATCH',
    '/sibbo/agent/memories/:memory',
    { ...onMemory, body: ownMemoryRule },
    ({ member, memory, body }) => write(() => rewriteMemory(member, memory.id, body.text)),
  ),
  route('DELETE', '/sibbo/agent/memories/:memory', onMemory, ({ member, memory }) =>
    write(() => forget(member, memory.id)),
  ),
  route('POST', '/sibbo/agent/noticed/restore', { can, body: restoreNoticedRule }, ({ member, body }) =>
    restore(member, body),
  ),

  route(
    'GET',
    '/sibbo/agent/client-memories',
    { query: clientMemoriesQuery },
    ({ member, query }): Promise<ClientMemoryPage> => clientMemories(member, query),
  ),
  route(
    'PATCH',
    '/sibbo/agent/client-memories/:memory',
    { ...onClientMemory, body: clientMemoryChangeRule },
    async ({ member, memory, body }) => {
      // Awaited in a block without a return, so a failure still reaches the route, but what the
      // change resolves to does not become the answer.
      await changeClientMemory(member, memory, body);
    },
  ),
  route('DELETE', '/sibbo/agent/client-memories/:memory', onClientMemory, ({ member, memory }) =>
    forgetClientMemory(member, memory),
  ),
];
