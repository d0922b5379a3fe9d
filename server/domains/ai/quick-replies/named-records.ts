/** Records of the CRM that a message names by their number, such as an invoice. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { searchCrm } from '#server/domains/crm/public/clients.ts';
import { isSilent, linkOf } from '#server/domains/crm/public/link.ts';
import { cardToken } from '#server/domains/crm-records/public/card-token.ts';
import type { QuickReply } from '#shared/records/quick-replies.ts';
import type { CrmRecord } from '#shared/rules/crm-exchange.ts';
import { onlyClientAnswered } from '../drafting/client-records.ts';

const PATIENCE_MS = 1500;
/** "INV-2207" and "2207", but neither a year nor a time. */
const NUMBER = /(?<![\p{L}\d])(?:\p{L}{1,5}-?)?\d{1,8}(?![\p{L}\d:.,]\d)(?![\p{L}\d])/gu;

function numberIn(text: string): string | undefined {
  const numbers = text.match(NUMBER) ?? [];
  return numbers.find(
    (number) => /\p{L}/u.test(number) || (number.length > 2 && !/^(?:19|20)\d\d$/.test(number)),
  );
}

async function find(member: Member, text: string, clientId?: string): Promise<CrmRecord[]> {
  const number = numberIn(text);
  const link = linkOf(member.organizationId);
  if (!number || !link || isSilent(link)) return [];
  const search = { words: [number], kinds: ['invoice', 'quote'] as ('invoice' | 'quote')[] };
  const found = searchCrm(member, { ...search, ...(clientId && { clientId, links: true }) }).catch(() => []);
  return Promise.race([found, wait(PATIENCE_MS, [], { ref: false })]);
}

const said = ({ title, subtitle }: CrmRecord): string => (subtitle ? `${title}, ${subtitle}` : title);

/** For a colleague: the record itself, as far as the person may see it. */
export async function recordsForColleague(member: Member, text: string): Promise<QuickReply[]> {
  const [record] = await find(member, text);
  if (!record) return [];
  const { id, title, subtitle } = record;
  const card = { kind: record.kind, id, title, subtitle, url: record.url };
  return [
    {
      kind: 'record',
      ref: `r:${id}`,
      name: title,
      text: said(record),
      card,
      cardToken: cardToken(member.organizationId, card),
    },
  ];
}

/** For a customer, if all who get the answer are that client: with the address under which they open it themselves. */
export async function recordsForCustomer(
  member: Member,
  ticketId: string,
  text: string,
): Promise<QuickReply[]> {
  if (!numberIn(text)) return [];
  const clientId = await onlyClientAnswered(member.organizationId, ticketId).catch(() => null);
  const [record] = clientId ? await find(member, text, clientId) : [];
  if (!record) return [];
  const { id, title, clientLink } = record;
  const words = clientLink ? `${title}: ${clientLink}` : said(record);
  return [{ kind: 'record', ref: `r:${id}`, name: title, text: words }];
}
