/** The page "Sibbo’s memory". */
import { write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { ownMemoryRule, restoreNoticedRule } from '#shared/rules/sibbo-memories.ts';
import { addMemory, forget, memoriesOf, ownMemory, restore, rewriteMemory } from './memories.ts';

const can = 'everyone';
const onMemory = { can, sees: { memory: ownMemory } } as const;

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
    write(() => restore(member, body)),
  ),
];
