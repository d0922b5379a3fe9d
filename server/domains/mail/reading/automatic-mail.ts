/** Tells whether a machine wrote an e-mail, from what it says of itself. */
import type { Headers, StructuredHeader } from 'mailparser';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';

type Sender = { email: string | null; replyTo: string | null };
type ListHeaders = { id?: { id?: string; name?: string }; post?: { mail?: string }; unsubscribe?: object };

const textOf = (headers: Headers, name: string): string => {
  const value = headers.get(name);
  return typeof value === 'string' ? value.toLowerCase() : '';
};

/** How Outlook begins the subject of an automatic reply, in the languages that customers write in. */
const AUTOMATIC_SUBJECT = new RegExp(
  `^\\s*(?:${[
    'automatic reply|auto(?:matic)? response|out of (?:the )?office',
    'respuesta automática|réponse automatique|resposta automática|risposta automatica',
    'automatische antwort|abwesenheitsnotiz|automatisch antwoord|autosvar|automatisk(?:t)? svar',
    'odpowiedź automatyczna|automatyczna odpowiedź|automatická odpověď|otomatik yanıt|automaattinen vastaus|automatikus válasz|răspuns automat',
    'автоматический ответ|автоответ|автоматична відповідь|awtomatikong tugon|trả lời tự động|thư trả lời tự động',
    'स्वचालित उत्तर|ਸਵੈਚਲਿਤ ਜਵਾਬ|خودکار جواب|தானியங்கு பதில்|ස්වයංක්‍රීය පිළිතුර|স্বয়ংক্রিয় উত্তর|സ്വയമേവയുള്ള മറുപടി',
    '自动答复|自动回复|自動回覆|自動応答|自動返信|자동 회신|자동 응답|رد تلقائي|الرد التلقائي|پاسخ خودکار',
  ].join('|')})`,
  'iu',
);

/** How mail programs begin the subject of what they pass on. */
const PASSED_ON = /^\s*(?:fwd?|wg|tr|rv|enc|i|inoltro|doorst|vb|vs|pd|vl|ilt|转发|轉寄|転送|전달)\s?[:：]/iu;

/** By a rule of somebody's mailbox: what others write to them is theirs, whoever sends it on. */
const isPassedOn = (headers: Headers): boolean =>
  headers.has('x-ms-exchange-inbox-rules-loop') && PASSED_ON.test(textOf(headers, 'subject'));

/** An answer that nobody typed, such as from someone on holiday, or a mail program's word that ours was opened. */
export function isAutomaticAnswer(headers: Headers): boolean {
  if (isPassedOn(headers)) return false;
  const submitted = textOf(headers, 'auto-submitted');
  const type = headers.get('content-type') as StructuredHeader | undefined;
  return (
    submitted.startsWith('auto-replied') ||
    (submitted.startsWith('auto-generated') && (headers.has('in-reply-to') || headers.has('references'))) ||
    textOf(headers, 'precedence') === 'auto_reply' ||
    headers.has('x-autoreply') ||
    headers.has('x-autorespond') ||
    textOf(headers, 'x-apple-action') === 'vacation' ||
    // A rule that redirects leaves the e-mail as it was, and says so.
    (headers.has('x-ms-exchange-inbox-rules-loop') && !headers.has('resent-from')) ||
    (headers.has('x-auto-response-suppress') && AUTOMATIC_SUBJECT.test(textOf(headers, 'subject'))) ||
    type?.params?.['report-type']?.toLowerCase() === 'disposition-notification'
  );
}

export function isAutomatic(headers: Headers, { email, replyTo }: Sender, ownAddress: string): boolean {
  const submitted = isPassedOn(headers) ? '' : textOf(headers, 'auto-submitted');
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
