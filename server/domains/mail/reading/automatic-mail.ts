/** Tells whether a machine wrote an e-mail, from what it says of itself. */
import type { Headers } from 'mailparser';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';

type Sender = { email: string | null; replyTo: string | null };
type ListHeaders = { id?: { id?: string; name?: string }; post?: { mail?: string }; unsubscribe?: object };

const textOf = (headers: Headers, name: string): string => {
  const value = headers.get(name);
  return typeof value === 'string' ? value.toLowerCase() : '';
};

/** An answer that nobody typed, such as from someone on holiday. */
export function isAutomaticAnswer(headers: Headers): boolean {
  return (
    textOf(headers, 'auto-submitted').startsWith('auto-replied') ||
    textOf(headers, 'precedence') === 'auto_reply' ||
    headers.has('x-autoreply') ||
    headers.has('x-autorespond')
  );
}

export function isAutomatic(headers: Headers, { email, replyTo }: Sender, ownAddress: string): boolean {
  const submitted = textOf(headers, 'auto-submitted');
  if (isAutomaticAnswer(headers) || (submitted !== '' && !submitted.startsWith('no'))) return true;
  if (!comesOverOwnList(headers, ownAddress)) {
    const isToMany = ['bulk', 'junk', 'list'].includes(textOf(headers, 'precedence'));
    if (isToMany || listHeaders(headers).unsubscribe) return true;
  }
  // Forms on websites write from such an address too, for somebody who waits for an answer.
  return email !== null && isNoReplyAddress(email) && (replyTo === null || isNoReplyAddress(replyTo));
}

const listHeaders = (headers: Headers) => (headers.get('list') ?? {}) as ListHeaders;

/** Many a company's address is a mailing list of its own, over which its customers write. */
function comesOverOwnList(headers: Headers, ownAddress: string): boolean {
  const { id, post } = listHeaders(headers);
  const domain = ownAddress.split('@').at(-1) ?? ownAddress;
  return [id?.id, id?.name, post?.mail].some((name) => name?.toLowerCase().endsWith(domain));
}
