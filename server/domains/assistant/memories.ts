/**
 * What Sibbo keeps in mind about a person. It speaks in every later answer, so it comes from the person's own words alone: what
 * notices it reads nothing that anybody else has written.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, insert, run, sql } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { AtWork } from '#server/domains/qimo/public/work.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { NoticedMemory, OwnMemory } from '#shared/records/sibbo.ts';
import { answeredBy } from '#shared/rules/engine.ts';
import { text } from '#shared/rules/form.ts';
import type { RestoreNoticed } from '#shared/rules/sibbo.ts';
import { memoryText } from '#shared/rules/sibbo-actions.ts';
import { sibboAgentLimits as limits, type MemoryKind } from '#shared/vocabulary/sibbo.ts';
import { tellPerson } from './tell-person.ts';

/** Far more than anybody reads through; the oldest goes first. */
const MOST = 200;
const UNDO_MS = 24 * 60 * 60_000;

export const ownMemory = recordOf(
  sql`sibboMemories`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'Sibbo has forgotten this already.',
);

export function memoriesOf({ organizationId, membershipId }: Member): OwnMemory[] {
  const zone = timezoneOf(organizationId);
  const rows = all<{ id: string; text: string; at: string }>(
    sql`select id, text, at from sibboMemories where membershipId = ${membershipId} order by at desc, id`,
  );
  return rows.map(({ id, text: kept, at }) => ({ id, text: kept, on: dayAt(Date.parse(at), zone) }));
}

const knownAs = (member: Member, kept: string): OwnMemory | undefined =>
  memoriesOf(member).find((one) => one.text.toLowerCase() === kept.toLowerCase());

/** Part of a write. What is known already is not kept twice. */
export function remember(member: Member, memoryKind: MemoryKind, kept: string): NoticedMemory {
  const { organizationId, membershipId } = member;
  const known = knownAs(member, kept);
  const id = known?.id ?? randomUUID();
  if (!known) {
    insert('sibboMemories', { id, organizationId, membershipId, kind: memoryKind, text: kept, at: now() });
    run(sql`delete from sibboMemories where id in
        (select id from sibboMemories where membershipId = ${membershipId} order by at desc, id limit -1 offset ${MOST})`);
    tellPerson(membershipId);
  }
  return { id, about: { kind: 'me' }, memoryKind, text: kept };
}

/** Part of a write. */
export function forget({ membershipId }: Member, id: string): void {
  run(sql`delete from sibboMemories where id = ${id} and membershipId = ${membershipId}`);
  tellPerson(membershipId);
}

export function restore(member: Member, { about, memoryKind, text: kept }: RestoreNoticed): NoticedMemory {
  if (about.kind === 'client') throw notYet();
  return remember(member, memoryKind, kept);
}

const notYet = () => new Refusal(409, 'not_yet', 'Sibbo can’t do that yet.');

export const savingMemory = sibboAction('memory.save', {
  propose: (_, { about, memoryKind, text: kept }) => {
    if (about.kind === 'client') throw notYet();
    return { card: { about, memoryKind, text: kept }, seen: null };
  },
  carryOut: (member, { card }) => {
    // What was known before is not Sibbo's to forget.
    if (knownAs(member, card.text)) return { result: {} };
    const { id } = remember(member, card.memoryKind, card.text);
    return { result: {}, undo: { until: fromNow(UNDO_MS), before: id } };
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
  const memories = memoriesOf(member).slice(0, limits.memories);
  const record = { words, memories: memories.map(({ id, text: kept }) => ({ id, text: kept })) };
  const { noticed } = await ask(noticingTask, record).catch(() => ({ noticed: [] }));
  const kept = noticed.slice(0, limits.noticed).flatMap((one) => {
    const checked = memoryText.safeParse(one.text);
    return checked.success ? [{ text: checked.data, replacesId: one.replacesId }] : [];
  });
  return () =>
    kept.map((one) => {
      if (one.replacesId) forget(member, one.replacesId);
      return remember(member, 'fact', one.text);
    });
}

/** For the AI engine. */
export const memoriesForEngine = (member: Member): OwnMemory[] =>
  memoriesOf(member).slice(0, limits.myMemories);
