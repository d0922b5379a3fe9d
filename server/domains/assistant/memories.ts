/**
 * What Sibbo keeps in mind about a person. It speaks in every later answer, so it comes from the person's own words alone: what
 * notices it reads nothing that anybody else has written.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { AtWork } from '#server/domains/qimo/public/work.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { NoticedMemory, OwnMemory } from '#shared/records/sibbo.ts';
import { answeredBy } from '#shared/rules/engine.ts';
import { text } from '#shared/rules/form.ts';
import { memoryText } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { RestoreNoticed } from '#shared/rules/sibbo-memories.ts';
import {
  sibboAgentLimits as limits,
  type MemoryKind,
  type MemorySource,
  sibboMemoryLimits,
} from '#shared/vocabulary/sibbo.ts';
import { fittingFirst } from './fitting-memories.ts';
import { tellPerson } from './tell-person.ts';

const UNDO_MS = 24 * 60 * 60_000;

export const ownMemory = recordOf(
  sql`sibboMemories`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'Sibbo has forgotten this already.',
);

type Kept = OwnMemory & { at: string };

const kept = ({ membershipId }: Member): Kept[] =>
  all(
    sql`select id, text, source, at from sibboMemories where membershipId = ${membershipId} order by at desc, id`,
  );

export const memoriesOf = (member: Member): OwnMemory[] =>
  kept(member).map(({ id, text: words, source }) => ({ id, text: words, source }));

const knownAs = (member: Member, words: string): Kept | undefined =>
  kept(member).find((one) => one.text.toLowerCase() === words.toLowerCase());

/**
 * Part of a write. What is known already is not kept twice. Answers nothing where Sibbo would have to forget something that the
 * person themselves wanted it to know.
 */
function remember(
  member: Member,
  {
    text: words,
    source,
    memoryKind = 'fact',
  }: { text: string; source: MemorySource; memoryKind?: MemoryKind },
): OwnMemory | undefined {
  const { organizationId, membershipId } = member;
  const known = knownAs(member, words);
  // Noticed before, it is theirs from now on.
  const isTheirs = source !== 'noticed' && known?.source === 'noticed';
  if (known && !isTheirs) return { id: known.id, text: known.text, source: known.source };
  if (!known && !makeRoom(membershipId)) return undefined;
  const id = known?.id ?? randomUUID();
  if (known) update('sibboMemories', { source }, sql`id = ${id}`);
  else {
    insert('sibboMemories', {
      id,
      organizationId,
      membershipId,
      kind: memoryKind,
      text: words,
      source,
      at: now(),
    });
  }
  tellPerson(membershipId);
  return { id, text: known?.text ?? words, source };
}

/** What Sibbo noticed by itself makes room, the oldest first. */
function makeRoom(membershipId: string): boolean {
  const theirs = sql`membershipId = ${membershipId}`;
  const count = get<{ n: number }>(sql`select count(*) as n from sibboMemories where ${theirs}`)?.n ?? 0;
  const tooMany = count - sibboMemoryLimits.memories + 1;
  if (tooMany <= 0) return true;
  const oldest = sql`select id from sibboMemories where ${theirs} and source = 'noticed' order by at, id limit ${tooMany}`;
  return run(sql`delete from sibboMemories where id in (${oldest})`) === tooMany;
}

const isFull = () =>
  new Refusal(
    409,
    'memory_full',
    'Sibbo remembers as much about you as it can. Let it forget something first, in “Sibbo’s memory”.',
  );

/** Part of a write: what the person writes into Sibbo's memory themselves. */
export function addMemory(member: Member, words: string): OwnMemory {
  const added = remember(member, { text: words, source: 'person' });
  if (!added) throw isFull();
  return added;
}

/** Part of a write. In their own words it is theirs. */
export function rewriteMemory({ membershipId }: Member, id: string, words: string): OwnMemory {
  update(
    'sibboMemories',
    { text: words, source: 'person' },
    sql`id = ${id} and membershipId = ${membershipId}`,
  );
  tellPerson(membershipId);
  return { id, text: words, source: 'person' };
}

/** Part of a write. */
export function forget({ membershipId }: Member, id: string, onlyIf = sql`true`): void {
  run(sql`delete from sibboMemories where id = ${id} and membershipId = ${membershipId} and ${onlyIf}`);
  tellPerson(membershipId);
}

export function restore(member: Member, { about, memoryKind, text: words }: RestoreNoticed): NoticedMemory {
  if (about.kind === 'client') throw notYet();
  const again = remember(member, { text: words, source: 'noticed', memoryKind });
  if (!again) throw isFull();
  return { id: again.id, about, memoryKind, text: again.text };
}

const notYet = () => new Refusal(409, 'not_yet', 'Sibbo can’t do that yet.');

export const savingMemory = sibboAction('memory.save', {
  propose: (_, { about, memoryKind, text: words }) => {
    if (about.kind === 'client') throw notYet();
    return { card: { about, memoryKind, text: words }, seen: null };
  },
  carryOut: (member, { card }) => {
    const known = knownAs(member, card.text);
    const saved = remember(member, { ...card, source: 'remembered' });
    if (!saved) throw isFull();
    // What was known before is not Sibbo's to forget.
    return known ? { result: {} } : { result: {}, undo: { until: fromNow(UNDO_MS), before: saved.id } };
  },
  undo: (member, _, id: string) => {
    forget(member, id);
    return {};
  },
});

const noticingTask = engineTask({
  name: 'sibbo notices',
  instructions: `You notice what an assistant should keep in mind about the person who said "words", for all their later questions:
lasting facts about themselves and how they like to work. Most sentences hold none. Never a task for today, never what they ask
or want done, never what others wrote, no passwords, accounts or addresses.
Answer {"noticed": [{"text": one short sentence in the language of "words", "replacesId": the id of one of "memories" that is not right any more, or null}]},
with at most three, and none that "memories" has already.`,
  input: z.object({
    words: text(0, limits.words),
    memories: z.array(z.object({ id: z.string(), text: z.string() })),
  }),
  reply: z.object({
    noticed: z.array(z.object({ text: z.string(), replacesId: z.string().nullable().default(null) })),
    ...answeredBy,
  }),
  sample: () => ({ noticed: [] }),
});

/** Answers what happens in the write in which the answer counts. Without an answer nothing was noticed. */
export async function notice(
  member: Member,
  words: string,
  ask: AtWork['ask'],
): Promise<() => NoticedMemory[]> {
  const memories = fittingFirst(kept(member), words).slice(0, limits.memories);
  const record = { words, memories: memories.map((one) => ({ id: one.id, text: one.text })) };
  const { noticed } = await ask(noticingTask, record).catch(() => ({ noticed: [] }));
  const checked = noticed.slice(0, limits.noticed).flatMap(({ text: said, replacesId }) => {
    const result = memoryText.safeParse(said);
    return result.success ? [{ said: result.data, replacesId }] : [];
  });
  return () =>
    checked.flatMap(({ said, replacesId }) => {
      if (replacesId) forget(member, replacesId, sql`source = 'noticed'`);
      const memory = remember(member, { text: said, source: 'noticed' });
      return memory ? [{ id: memory.id, about: { kind: 'me' }, memoryKind: 'fact', text: memory.text }] : [];
    });
}

/** For the AI engine: what may matter for the question, then the newest. */
export function memoriesForEngine(
  member: Member,
  words: string,
): NonNullable<AgentEngineInput['me']>['memories'] {
  const zone = timezoneOf(member.organizationId);
  return fittingFirst(kept(member), words)
    .slice(0, limits.myMemories)
    .map(({ id, text: said, at }) => ({ id, text: said, on: dayAt(Date.parse(at), zone) }));
}
