/**
 * What Sibbo keeps in mind about a person. It speaks in every later answer, so it comes from the person's own words alone: what
 * notices it reads nothing that anybody else has written.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { sibboAction, undoForADay } from '#server/core/assistant.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { clientFacts, clientForCard } from '#server/domains/crm/public/client-facts.ts';
import { changeClientMemory, saveClientMemory } from '#server/domains/crm/public/client-memories.ts';
import { takeBackInCrm } from '#server/domains/crm/public/for-person.ts';
import { crmStateOf } from '#server/domains/crm/public/link.ts';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import type { AtWork } from '#server/domains/qimo/public/work.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { NoticedMemory, OwnMemory } from '#shared/records/sibbo.ts';
import { answeredBy } from '#shared/rules/engine.ts';
import { text } from '#shared/rules/form.ts';
import { memoryText } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { NamedRef } from '#shared/rules/sibbo-lookups.ts';
import type { RestoreNoticed } from '#shared/rules/sibbo-memories.ts';
import {
  sibboAgentLimits as limits,
  MEMORY_KINDS,
  type MemoryKind,
  type MemorySource,
  sibboMemoryLimits,
} from '#shared/vocabulary/sibbo.ts';
import { fittingFirst } from './fitting-memories.ts';
import { tellPerson } from './tell-person.ts';

export const ownMemory = recordOf(
  sql`sibboMemories`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'Sibbo has forgotten this already.',
);

type Kept = OwnMemory & { at: string };

/**
 * Newest first, with the id deciding between equal times so that the order is the same on each
 * read. fittingFirst leaves equals in this order, so where a limit cuts the list, the older ones
 * drop out first.
 */
const kept = ({ membershipId }: Member): Kept[] =>
  all(
    sql`select id, text, source, at from sibboMemories where membershipId = ${membershipId} order by at desc, id`,
  );

export const memoriesOf = (member: Member): OwnMemory[] =>
  kept(member).map(({ id, text: words, source }) => ({ id, text: words, source }));

/**
 * Compares whole texts and ignores nothing but case: "likes tea" finds "Likes tea", while "Likes
 * tea." with a full stop counts as something new.
 */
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
  // A source never sinks: what the person wrote themselves stays theirs when Sibbo notices it
  // again. The stored wording is answered, not the new one.
  if (known && !isTheirs) return { id: known.id, text: known.text, source: known.source };
  // Only a new row needs room. One that is known already can become the person's even in a full
  // memory, as the number of rows stays the same.
  if (!known && !makeRoom(membershipId)) return undefined;
  const id = known?.id ?? randomUUID();
  // Text, kind and time stay as they were, so the memory keeps its place in the list. From here on
  // makeRoom passes it over.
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
  // Counts the row about to be inserted: with a limit of 100, 99 rows give 0 and nothing has to
  // go, while 100 rows give 1.
  const tooMany = count - sibboMemoryLimits.memories + 1;
  if (tooMany <= 0) return true;
  const oldest = sql`select id from sibboMemories where ${theirs} and source = 'noticed' order by at, id limit ${tooMany}`;
  // True only if as many rows went as had to. With one too many and nothing noticed left, 0 rows
  // are deleted and the newcomer is turned away.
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
  // The source changes with the text, so makeRoom can no longer delete it. The time is left alone,
  // so a rewritten memory does not move to the top.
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
  // The membership stands in the condition, so an id that belongs to somebody else deletes
  // nothing. With onlyIf a caller can spare more: notice uses it to keep whatever Sibbo did not
  // notice by itself.
  run(sql`delete from sibboMemories where id = ${id} and membershipId = ${membershipId} and ${onlyIf}`);
  tellPerson(membershipId);
}

/** Once more, what the person had Sibbo forget. */
export async function restore(
  member: Member,
  { about, memoryKind, text: words }: RestoreNoticed,
): Promise<NoticedMemory> {
  // What is about a client goes back to the CRM and touches no table here. Unlike addMemory, this
  // function opens its own write, and only for what is about the person, so no write is held open
  // while the CRM is awaited.
  if (about.kind === 'client') {
    const { id: clientId, name } = await clientFacts(member, about.clientId, { insists: true });
    const memory = { kind: memoryKind, text: words, source: 'noticed' as const };
    const { id } = await saveClientMemory(member, clientId, memory, randomUUID());
    return { id, about: { kind: 'client', client: { id: clientId, name } }, memoryKind, text: words };
  }
  // It comes back as noticed, not as the person's own, so it is again among the first to make
  // room. In a memory full of other sources this ends in the refusal below.
  const again = write(() => remember(member, { text: words, source: 'noticed', memoryKind }));
  if (!again) throw isFull();
  return { id: again.id, about, memoryKind, text: again.text };
}

type Seen = { client: NamedRef } | null;

/**
 * Whom the memory is about decides its way. For a client, `seen` holds the client, reach saves it
 * in the CRM under the action's id, and reachBack takes it back by that same id. For the person,
 * `seen` is null, reach answers undefined, and carryOut writes the row here.
 */
export const savingMemory = sibboAction('memory.save', {
  find: async (member, { about }, earlier: Seen | undefined): Promise<Seen> => {
    // A client found earlier is used again without asking the CRM once more. About the person
    // there is nobody to find.
    if (earlier || about.kind === 'me') return earlier ?? null;
    const { client } = await clientForCard(member, about.clientId);
    return { client };
  },
  propose: (_, { memoryKind, text: words }, { found }) => ({
    card: { about: found ? { kind: 'client', ...found } : { kind: 'me' }, memoryKind, text: words },
    seen: found,
  }),
  // What Sibbo remembers about clients, the CRM keeps.
  reach: (member, { id, payload: { memoryKind, text: words }, seen }) =>
    seen
      ? saveClientMemory(member, seen.client.id, { kind: memoryKind, text: words, source: 'remembered' }, id)
      : Promise.resolve(undefined),
  carryOut: (member, { card }, inCrm) => {
    // The CRM has it already, so nothing is written here. The null tells undo that there is no row
    // to forget; reachBack does that work.
    if (inCrm) return { result: {}, undo: undoForADay(null) };
    // Has to be asked before remember, which would leave a row with this text in any case. If
    // "Likes tea" was noticed last week, saving it now just changes its source, and no undo is
    // offered that would delete it.
    const known = knownAs(member, card.text);
    const saved = remember(member, { ...card, source: 'remembered' });
    if (!saved) throw isFull();
    // What was known before is not Sibbo's to forget.
    return known ? { result: {} } : { result: {}, undo: undoForADay(saved.id) };
  },
  reachBack: async (member, { id, seen }) => {
    if (seen) await takeBackInCrm(member, id);
  },
  undo: (member, _, id: string | null) => {
    if (id) forget(member, id);
    return {};
  },
});

/**
 * Marks a client's memory as sorted, which happens in the CRM alone: reach changes it and
 * reachBack takes that back under the action's id. carryOut and undo have no row to touch;
 * carryOut still hands over an undo, though with nothing in it.
 */
export const sortingMemory = sibboAction('memory.sorted', {
  find: async (member, { clientId, memoryId }) => {
    const { id, name, memories } = await clientFacts(member, clientId);
    const memory = memories.find((one) => one.id === memoryId.toLowerCase());
    return { client: { id, name }, text: memory?.text ?? '' };
  },
  propose: (_member, _payload, { found }) => ({ card: found, seen: null }),
  reach: (member, { id, payload: { memoryId } }) =>
    changeClientMemory(member, memoryId, { status: 'sorted' }, id),
  carryOut: () => ({ result: {}, undo: undoForADay(null) }),
  reachBack: (member, { id }) => takeBackInCrm(member, id),
  undo: () => ({}),
});

/**
 * The reply's form sets no limit on how many are noticed or how long a text is, even though the
 * instructions ask for three short ones; notice cuts and checks them. A part left out falls back
 * to "me", "fact" and null.
 */
const noticingTask = engineTask({
  name: 'sibbo notices',
  instructions: `You notice what an assistant should keep in mind about the person who said "words", for all their later questions:
lasting facts about themselves and how they like to work; and with "client", where they speak of the client whose ticket they look at, also about that client. Most sentences hold none.
Never a task for today, never what they ask or want done, never what others wrote, no passwords, accounts or addresses.
Answer {"noticed": [{"about": "me" | "client", "text": one short sentence in the language of "words", "kind": "fact", or "issue" for what has to be sorted out with the client,
"replacesId": the id of one of "memories" that is not right any more, or null}]}, with at most three, and none that "memories" has already.`,
  input: z.object({
    words: text(0, limits.words),
    memories: z.array(z.object({ id: z.string(), text: z.string() })),
    /** Not who it is: names are given by others. */
    client: z.boolean(),
  }),
  reply: z.object({
    noticed: z.array(
      z.object({
        about: z.enum(['me', 'client']).default('me'),
        text: z.string(),
        kind: z.enum(MEMORY_KINDS).default('fact'),
        replacesId: z.string().nullable().default(null),
      }),
    ),
    ...answeredBy,
  }),
  sample: () => ({ noticed: [] }),
});

type Said = {
  /** Of the question: what it leaves behind is kept once, however often it is answered. */
  turnId: string;
  words: string;
  /** The client whose ticket is open. */
  client: NamedRef | null;
};

/** Answers what happens in the write in which the answer counts. Without an answer nothing was noticed. */
export async function notice(
  member: Member,
  { turnId, words, client }: Said,
  ask: AtWork['ask'],
): Promise<() => NoticedMemory[]> {
  // Sorted before it is cut, so what the limit leaves out is what fits the words least.
  const memories = fittingFirst(kept(member), words).slice(0, limits.memories);
  const record = {
    words,
    memories: memories.map((one) => ({ id: one.id, text: one.text })),
    client: client !== null,
  };
  // A failed request counts as nothing noticed, so the error does not reach the caller.
  const { noticed } = await ask(noticingTask, record).catch(() => ({ noticed: [] }));
  // Cut first, then checked: with a limit of three, a text that memoryText refuses uses up its
  // place, and a fourth does not move up.
  const checked = noticed.slice(0, limits.noticed).flatMap(({ text: said, ...rest }) => {
    const result = memoryText.safeParse(said);
    return result.success ? [{ ...rest, said: result.data }] : [];
  });
  // The place counts among those about the client alone: for "me", "client", "client" the keys end
  // in -0 and -1. They are built from the turn, so answering the same question again gives the
  // same keys.
  const ofClient = checked
    .filter(({ about }) => about === 'client')
    .map(({ kind, said }, place) => noticeOfClient(member, client, { kind, said }, `${turnId}-${place}`));
  // The CRM is awaited here because the function answered below runs inside a write and cannot
  // wait. What is about a client is therefore saved before the answer counts, what is about the
  // person only with it.
  const inCrm = (await Promise.all(ofClient)).flat();
  return () => [
    ...checked.flatMap(({ about, said, replacesId }): NoticedMemory[] => {
      if (about === 'client') return [];
      // Forgotten before the new one is remembered, so that in a full memory its row is free for
      // the replacement. If the engine names one that the person wrote, it stays and the new one
      // is kept beside it.
      if (replacesId) forget(member, replacesId, sql`source = 'noticed'`);
      // A full memory gives undefined here, and the notice is dropped without a refusal, unlike in
      // addMemory, where the person is told.
      const memory = remember(member, { text: said, source: 'noticed' });
      return memory ? [{ id: memory.id, about: { kind: 'me' }, memoryKind: 'fact', text: memory.text }] : [];
    }),
    ...inCrm,
  ];
}

/** Nothing where the CRM does not keep it: the person has no place there, or it does not answer. */
async function noticeOfClient(
  member: Member,
  client: NamedRef | null,
  { kind, said }: { kind: MemoryKind; said: string },
  onceAs: string,
): Promise<NoticedMemory[]> {
  // Nobody waits for an answer because of this.
  if (!client || crmStateOf(member.organizationId) !== 'connected') return [];
  try {
    const memory = { kind, text: said, source: 'noticed' as const };
    const { id } = await saveClientMemory(member, client.id, memory, onceAs);
    return [{ id, about: { kind: 'client', client }, memoryKind: kind, text: said }];
  } catch {
    // One rejection would make Promise.all in notice fail as a whole, and what was noticed about
    // the person would be lost with it.
    return [];
  }
}

/** For the AI engine: what may matter for the question, then the newest. */
export function memoriesForEngine(
  member: Member,
  words: string,
): NonNullable<AgentEngineInput['me']>['memories'] {
  // The engine is told a day, not a time, and the zone decides which: 23:30 UTC is already the
  // next day in Berlin.
  const zone = timezoneOf(member.organizationId);
  return fittingFirst(kept(member), words)
    .slice(0, limits.myMemories)
    .map(({ id, text: said, at }) => ({ id, text: said, on: dayAt(Date.parse(at), zone) }));
}
