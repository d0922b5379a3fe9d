/** How a look-up of the AI engine finds its area, and which ones it may make at all. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { nextTurn } from '#server/core/turns.ts';
import { onlyClientAnswered } from '#server/domains/ai/public/only-client.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { applyRule } from '#shared/rules/form.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import {
  type AgentLookup,
  type AgentLookupDone,
  type LookupData,
  lookupDoneRule,
} from '#shared/rules/sibbo-lookups.ts';
import { type LookupRefusal, lookupRefusals } from '#shared/vocabulary/sibbo.ts';

/**
 * The customer to whom the answer goes. What is looked up for it reaches their ticket and their client alone, or another customer's
 * figures could slip into it.
 */
export type OnlyAbout = {
  /** Null where there is none yet. */
  ticketId: string | null;
  clientId: string | null;
  /** Anybody can write in a client's name, or have the answer sent elsewhere. */
  reachesClient: () => Promise<boolean>;
};

export function onlyAbout(member: Member, ticketId: string): OnlyAbout {
  const ticket = get<{ clientId: string | null }>(
    sql`select clientId from tickets where id = ${ticketId} and ${visibleTickets(member)}`,
  );
  const clientId = ticket?.clientId ?? null;
  let asked: Promise<string | null> | undefined;
  const reachesClient = async () => {
    asked ??= onlyClientAnswered(member.organizationId, ticketId, { insists: false });
    return clientId !== null && (await asked) === clientId;
  };
  return { ticketId, clientId, reachesClient };
}

/** For an e-mail that goes to the client's own address. */
export const onlyAboutClient = (clientId: string): OnlyAbout => ({
  ticketId: null,
  clientId: clientId.toLowerCase(),
  reachesClient: () => Promise.resolve(true),
});

const isForClientAlone = ({ tool }: AgentLookup): boolean =>
  tool.startsWith('crm.') || tool === 'files.search';

function reaches({ tool, args }: AgentLookup, { ticketId, clientId }: OnlyAbout): boolean {
  if (tool === 'ticket.read') return args.ticketId === ticketId;
  // When the person has time, without what they do.
  if (tool === 'calendar.free') return true;
  // What the team still has to do for a client is not for their eyes.
  if (tool === 'crm.tasks') return false;
  return clientId !== null && 'clientId' in args && args.clientId === clientId;
}

/** What the pressed button was about: without it Sibbo would know a name alone. */
export function firstLookup({ about, words }: Pick<SibboChatRequest, 'about' | 'words'>): AgentLookup | null {
  // Questions that waited while the server was stopped may be older than this.
  if (!about) return null;
  const { kind, id } = about;
  if (kind === 'client') return { id: 'look', tool: 'crm.client', args: { clientId: id, words: null } };
  const any = { from: null, to: null, sort: null, way: null, clientId: null };
  const args = { ...any, words: words.slice(0, 200), place: about.place, limit: 1, fileId: id };
  return { id: 'look', tool: 'files.search', args };
}

export async function lookUp(
  member: Member,
  lookup: AgentLookup,
  only: OnlyAbout | null,
  zone: string,
): Promise<AgentLookupDone> {
  await nextTurn();
  const result = await resultOf(member, lookup, only, zone);
  const done = applyRule(lookupDoneRule, { ...lookup, result });
  if (done.ok) return done.value;
  console.error(`What ${lookup.tool} found is not right: ${JSON.stringify(done.failures)}`);
  return { ...lookup, result: { ok: false, refusal: 'unavailable' } };
}

async function resultOf(
  member: Member,
  lookup: AgentLookup,
  only: OnlyAbout | null,
  zone: string,
): Promise<{ ok: true; data: unknown } | { ok: false; refusal: LookupRefusal }> {
  const refused = (refusal: LookupRefusal) => ({ ok: false as const, refusal });
  if (only && !reaches(lookup, only)) return refused('not_allowed');
  const [find] = fromAreas('sibboLookups').flatMap(([, lookups]) => lookups[lookup.tool] ?? []);
  if (!find) return refused('not_yet');
  try {
    if (only && isForClientAlone(lookup) && !(await only.reachesClient())) return refused('not_allowed');
    const data = await find(member, lookup.args as never, zone);
    return {
      ok: true,
      data: only && lookup.tool === 'crm.client' ? withoutNotes(data as ClientFound) : data,
    };
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(`Sibbo could not look up ${lookup.tool}.`, error);
    return refused(refusalOf(error));
  }
}

type ClientFound = LookupData<'crm.client'>;

/** What the team notes of a client is not for their eyes. */
const withoutNotes = ({ matches, client }: ClientFound): ClientFound => ({
  matches,
  client: client && { ...client, notes: [], type: null, memories: [] },
});

function refusalOf(error: unknown): LookupRefusal {
  if (!(error instanceof Refusal)) return 'unavailable';
  const named = lookupRefusals.find((one) => one === error.code);
  if (named) return named;
  return error.status === 404 ? 'not_found' : error.status === 403 ? 'not_allowed' : 'unavailable';
}
