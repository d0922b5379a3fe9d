/** What mail servers report of e-mails that we sent: that one did not arrive, or was marked as spam. */
import { type ParsedMail, type StructuredHeader, simpleParser } from 'mailparser';
import type { BounceReason } from '#shared/records/messages.ts';
import { bounceReasonIn } from './bounce-reasons.ts';
import { bareId, formerIdsIn } from './message-ids.ts';

export type DeliveryReport = {
  /** Message-IDs that it names. The e-mail that it is about comes last. */
  messageIds: string[];
  /** In lower case; some servers tell none. `missed`: why it did not get there, null where it did or still may. */
  recipients: { address: string; missed: BounceReason | null }[];
  isComplaint: boolean;
};

/** Nothing for any other e-mail. */
export async function deliveryReportIn(mail: ParsedMail): Promise<DeliveryReport | undefined> {
  return (await reportInParts(mail)) ?? reportInWords(mail);
}

/** In the form that mail servers have agreed on. */
async function reportInParts(mail: ParsedMail): Promise<DeliveryReport | undefined> {
  const type = mail.headers.get('content-type') as StructuredHeader | undefined;
  if (type?.value !== 'multipart/report') return undefined;
  const part = (type: string) => mail.attachments.find(({ contentType }) => contentType === type);
  const status = part('message/delivery-status') ?? part('message/global-delivery-status');
  const complaint = part('message/feedback-report');
  if (!status && !complaint) return undefined;
  const original = part('message/rfc822') ?? part('text/rfc822-headers') ?? part('message/rfc822-headers');
  const ours = original && (await simpleParser(original.content));
  return {
    // Some servers send nothing of ours back, and only answer it or write its name somewhere.
    messageIds: [
      ...answeredBy(mail),
      ...namesIn(`${textOf(mail)}\n${status?.content ?? ''}`),
      ...(ours ? [ours.messageId ?? [], formerIdsIn(ours.headers)].flat().map(bareId) : []),
    ],
    recipients: status ? recipientsIn(status.content.toString(), mail) : [],
    isComplaint: complaint !== undefined,
  };
}

/** Not what that one answered: it got there. */
const answeredBy = (mail: ParsedMail): string[] =>
  [[mail.references ?? []].flat().slice(-1), mail.inReplyTo ?? []].flat().map(bareId);

const textOf = (mail: ParsedMail): string => mail.text ?? (mail.html || '').replace(/<[^<>]*>/g, ' ');

const MOST_NAMES = 100;

/** Where something stands there as a Message-ID, the others are of e-mails that it refers to, and those got there. */
function namesIn(text: string): string[] {
  const own = text.matchAll(/^[> \t]*(?:x-\w+-original-)?message-id:\s*<([^\s<>]+)>/gim).take(MOST_NAMES);
  const names = [...own].map(([, name = '']) => name);
  if (names.length > 0) return names;
  const all = text.matchAll(/<([^\s<>@]{1,300}@[^\s<>]{1,300})>/g).take(MOST_NAMES);
  return [...all].map(([, name = '']) => name);
}

/** A block of fields for the whole e-mail, then one for each recipient. */
function recipientsIn(status: string, mail: ParsedMail): DeliveryReport['recipients'] {
  // Some leave it empty, and only their letter tells.
  if (!/^action:/im.test(status)) return reportInWords(mail)?.recipients ?? [];
  const blocks = status.replaceAll('\r\n', '\n').split(/\n\s*\n/);
  return blocks.flatMap((block) => {
    const fields = new Map(
      block
        .replace(/\n[ \t]+/g, ' ')
        .split('\n')
        .map((line) => {
          const [name = '', ...value] = line.split(':');
          return [name.trim().toLowerCase(), value.join(':').trim().toLowerCase()] as const;
        }),
    );
    const action = fields.get('action');
    if (action === undefined) return [];
    // `rfc822; bob@mail.example`; the first address is the one that we wrote to.
    const recipient = fields.get('original-recipient') ?? fields.get('final-recipient') ?? '';
    const address = bareId(recipient.split(';').at(-1) ?? '');
    const words = `${fields.get('status') ?? ''} ${fields.get('diagnostic-code') ?? ''}`;
    return [{ address, missed: /^(failed|expired)/.test(action) ? bounceReasonIn(words) : null }];
  });
}

const MAIL_SERVERS = /^(mailer-?daemon|mail-?daemon|mdaemon|postmaster)(@|$)/i;
/** Behind that name, somebody may read and write. */
const POSTMASTER = /^postmaster@/i;
const FAILURE =
  /undeliver|delivery (status|notification|fail)|fail\w* delivery|returned mail|returning message|unzustellbar/i;
const DELAY =
  /delayed|not yet been delivered|still being (re)?tried|will (continue|be retried|keep|try again)|no action is required|for (the )?past [\d.]+ hours/i;
/** Where their notice ends and what they send back of ours begins. */
const OURS = /^[> \t]*(return-path|received|message-id|mime-version|dkim-signature|from|date|subject): /im;

/** Many a server writes a letter instead. */
function reportInWords(mail: ParsedMail): DeliveryReport | undefined {
  const failed = mail.headers.get('x-failed-recipients');
  const [from] = mail.from?.value ?? [];
  const sender = from?.address || from?.name || '';
  if (typeof failed !== 'string' && !MAIL_SERVERS.test(sender)) return undefined;
  const text = textOf(mail);
  const end = text.search(OURS);
  const notice = end < 0 ? text : text.slice(0, end);
  const words = `${mail.subject ?? ''}\n${notice}`;
  if (POSTMASTER.test(sender) && !FAILURE.test(mail.subject ?? '')) return undefined;
  const addresses = typeof failed === 'string' ? failed.split(',') : addressesIn(notice);
  const missed = typeof failed !== 'string' && DELAY.test(words) ? null : bounceReasonIn(notice);
  const back = [text, ...mail.attachments.map(({ content }) => content.toString('latin1', 0, MOST_BACK))];
  return {
    messageIds: [...answeredBy(mail), ...namesIn(back.join('\n'))],
    recipients: (addresses.length > 0 ? addresses : ['']).map((address) => ({
      address: address.trim().toLowerCase(),
      missed,
    })),
    isComplaint: false,
  };
}

/** Of what they send back, the head is enough. */
const MOST_BACK = 20_000;

/** Each stands at the beginning of a line, and what its server said behind it or below. */
const addressesIn = (notice: string): string[] =>
  [...notice.matchAll(/^[ \t"<]*([^\s"<>@,;:()]+@[\w.-]+\w)(?=[">]*(\s*$|:|\.\.\.|\s*\())/gm)].map(
    ([, address = '']) => address,
  );
