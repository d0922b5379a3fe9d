/** Clients of the CRM whose names came up in a meeting. */
import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import { findClients } from '#server/domains/crm/public/clients.ts';
import { isCrmConnected } from '#server/domains/crm/public/link.ts';
import type { ClientMention, ClientSearchResult } from '#shared/records/meetings.ts';
import { hasWholeWord, sameWord } from '#shared/texts/whole-words.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';

type Named = { name: string; line: number | null };

/** `named`: as they were heard. */
export async function clientsNamed(member: Member, named: readonly Named[]): Promise<ClientMention[]> {
  // Without a CRM the names are still returned, each with a null `clientId`.
  const isConnected = isCrmConnected(member.organizationId);
  // The first place where a name occurs wins and keeps its line. Later ones that `sameWord` takes
  // as equal are dropped before the CRM is asked, which saves a request for each.
  const once = named.filter(
    ({ name }, place) => name !== '' && named.findIndex((other) => sameWord(other.name, name)) === place,
  );
  const mentions: ClientMention[] = [];
  for (const { name: heard, line: seq } of once) {
    // The CRM has others to answer too.
    const client = isConnected ? await clientCalled(member, heard) : undefined;
    const name = client?.name.slice(0, limits.clientName).toWellFormed() ?? heard;
    // Two names that were heard differently can lead to the same client. Only the first becomes a
    // mention, so this second check can't be replaced by the one above.
    if (mentions.some((mention) => sameWord(mention.name, name))) continue;
    mentions.push({ clientId: client?.id ?? null, name, heard: sameWord(name, heard) ? null : heard, seq });
  }
  return mentions;
}

/** Whoever is meant beyond doubt. */
async function clientCalled(member: Member, heard: string) {
  try {
    const found = await findClients(member, heard);
    // An equal name wins even among several results. Otherwise there must be exactly one result
    // that contains what was heard as a whole word: 'Lakeside' fits a lone 'Lakeside Plumbing',
    // but with two results nobody is chosen.
    return (
      found.find(({ name }) => sameWord(name, heard)) ??
      (found.length === 1 ? found.find(({ name }) => hasWholeWord(name, heard)) : undefined)
    );
  } catch (error) {
    // A CRM that refuses leaves this name without a client, and the other names are still looked
    // up.
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

const MOST_SHOWN = 20;
/** Names that are written otherwise mostly begin the same. */
const BEGINNING = 2;

export async function searchClients(member: Member, typed: string): Promise<ClientSearchResult> {
  if (!isCrmConnected(member.organizationId)) return { state: 'not_connected', data: [] };
  const look = async (words: string) => {
    const found = await findClients(member, words, { insists: true });
    return found.slice(0, MOST_SHOWN).map(({ id, name }) => ({ id, name }));
  };
  try {
    const exact = await look(typed);
    if (exact.length > 0)
      return { state: 'ok', data: exact.map((client) => ({ ...client, match: 'exact' })) };
    // 'Jon Smith' becomes 'Jo Sm', which is five characters long and is looked up. A single word
    // shortens to two at most, so it gets no second search.
    const beginnings = typed
      .trim()
      .split(/\s+/)
      .map((word) => word.slice(0, BEGINNING).toWellFormed())
      .join(' ');
    const close = beginnings.length > BEGINNING ? await look(beginnings) : [];
    return { state: 'ok', data: close.map((client) => ({ ...client, match: 'close' })) };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { state: stateOf(error), data: [] };
  }
}

/**
 * The two codes the caller knows pass through as they are. After that the status decides: 403 is
 * 'not_allowed', 404 'not_connected', and whatever is left, such as 500, 'unavailable'.
 */
function stateOf({ status, code }: Refusal): ClientSearchResult['state'] {
  if (code === 'not_member' || code === 'not_allowed') return code;
  if (status === 403) return 'not_allowed';
  return status === 404 ? 'not_connected' : 'unavailable';
}
