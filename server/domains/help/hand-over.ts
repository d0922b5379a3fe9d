/**
 * Halvo Support is an organization of this server, which the settings name. Whoever wants a person gets a live chat there: its
 * team reads what was asked before, and answers in its own inbox.
 */
import { get, sql, update, write } from '#server/core/database.ts';
import { canSignIn } from '#server/core/demo.ts';
import { hashOf } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import { liveChatOf, openVisitorChat } from '#server/domains/live-chat/public/chats.ts';
import { addEarlierWords } from '#server/domains/tickets/public/live-chats.ts';
import type { HelpHandedOver } from '#shared/records/help.ts';
import { VISITOR_FACTS } from '#shared/vocabulary/live-chat.ts';
import { inEnglish } from '#shared/words.ts';
import { ASSISTANT, type SessionRow, type TurnRow } from './tables.ts';

export const hasSupport = (): boolean =>
  get(
    sql`select 1 from members where organizationId = ${settings.supportOrganization} and ${canSignIn(sql`userId`)}`,
  ) !== undefined;

/** Halvo Support is there now. */
export const isSupportOpen = (): boolean => hasSupport() && liveChatOf(settings.supportOrganization).isOpen;

export function ticketNumberOf({ ticketId }: SessionRow): number | null {
  const ticket = ticketId && get<{ number: number }>(sql`select number from tickets where id = ${ticketId}`);
  return ticket ? ticket.number : null;
}

/** Whoever has the session gets it again: on another device, or when the first answer was lost. */
export const keyToChat = ({ chatKey }: SessionRow): string | undefined =>
  chatKey === null ? undefined : unseal(chatKey);

/** Asked twice, the chat is there once. */
export function askPerson(
  session: SessionRow,
  { turns, note }: { turns: readonly TurnRow[]; note: string | undefined },
): HelpHandedOver {
  if (!hasSupport()) throw new Refusal(409, 'not_available', 'Halvo Support cannot be reached from here.');
  return write(() => {
    const { id, name, email, page, app } = session;
    const before = get<SessionRow>(sql`select * from helpSessions where id = ${id}`);
    const number = before && ticketNumberOf(before);
    if (before && number) return answerWith(number, keyToChat(before));
    const question = turns.findLast(({ role }) => role === 'person')?.text;
    const chat = openVisitorChat({
      organizationId: settings.supportOrganization,
      name,
      email,
      page,
      text: note || question || inEnglish('I would like to ask a person.'),
      answers: [
        { id: 'organization' as const, value: organizationOf(session) },
        { id: 'app' as const, value: app ?? '' },
      ].flatMap(({ id, value }) => (value ? { id, label: VISITOR_FACTS[id], value } : [])),
    });
    addEarlierWords(
      chat.ticketId,
      turns.map(({ role, text, at }) => {
        const byCustomer = role === 'person';
        return { byCustomer, text: byCustomer ? text : `${ASSISTANT.name}: ${plain(text)}`, at };
      }),
    );
    const { ticketId, token } = chat;
    update('helpSessions', { ticketId, chatKey: seal(token), chatKeyHash: hashOf(token) }, sql`id = ${id}`);
    return answerWith(chat.number, token);
  });
}

const answerWith = (ticketNumber: number, token: string | undefined): HelpHandedOver => ({
  ticketNumber,
  ...(token && { token }),
});

const organizationOf = ({ organizationId }: SessionRow): string =>
  get<{ name: string }>(sql`select name from organizations where id = ${organizationId}`)?.name ?? '';

/** Without the marks of help text. */
const plain = (text: string): string =>
  text.replaceAll('**', '').replaceAll(/\[([^[\]]+)\]\([^\s()]+\)/g, '$1');
