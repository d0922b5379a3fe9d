/** What mail servers report of e-mails that we sent: that one did not arrive, or was marked as spam. */
import { type ParsedMail, type StructuredHeader, simpleParser } from 'mailparser';
import type { BounceReason } from '#shared/records/messages.ts';
import { bareId, formerIdsIn } from './message-ids.ts';

export type DeliveryReport = {
  /** Message-IDs that it names. The e-mail that it is about comes last. */
  messageIds: string[];
  /** Those whom it did not reach, in lower case; nobody in a report that only tells of a delay or a success. */
  missed: { address: string; reason: BounceReason }[];
  isComplaint: boolean;
};

/** Nothing for any other e-mail. */
export async function deliveryReportIn(mail: ParsedMail): Promise<DeliveryReport | undefined> {
  const type = mail.headers.get('content-type') as StructuredHeader | undefined;
  if (type?.value !== 'multipart/report') return undefined;
  const part = (type: string) => mail.attachments.find(({ contentType }) => contentType === type);
  const status = part('message/delivery-status');
  const complaint = part('message/feedback-report');
  if (!status && !complaint) return undefined;
  const original = part('message/rfc822') ?? part('text/rfc822-headers') ?? part('message/rfc822-headers');
  const ours = original && (await simpleParser(original.content));
  return {
    // Some servers send nothing of ours back, and only answer it.
    messageIds: [
      mail.references ?? [],
      mail.inReplyTo ?? [],
      ours ? [ours.messageId ?? [], formerIdsIn(ours.headers)].flat() : [],
    ]
      .flat()
      .map(bareId),
    missed: status ? missedIn(status.content.toString()) : [],
    isComplaint: complaint !== undefined,
  };
}

/** A block of fields for the whole e-mail, then one for each recipient. */
function missedIn(status: string): DeliveryReport['missed'] {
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
    if (fields.get('action') !== 'failed') return [];
    // `rfc822; bob@mail.example`; the first address is the one that we wrote to.
    const recipient = fields.get('original-recipient') ?? fields.get('final-recipient') ?? '';
    const address = recipient.split(';').at(-1)?.trim() ?? '';
    return [{ address, reason: reasonOf(fields.get('status') ?? '') }];
  });
}

/** By the codes that mail servers share: `5.1.1`, the first digit telling whether it may help to try again. */
const REASONS: readonly [RegExp, BounceReason][] = [
  [/^[45]\.2\.2/, 'mailbox_full'],
  [/^5\.1\./, 'no_such_address'],
  [/^5\.(2\.3|3\.4)/, 'too_large'],
  [/^5\.6\./, 'content_rejected'],
  [/^4\./, 'temporary'],
];

const reasonOf = (status: string): BounceReason =>
  REASONS.find(([codes]) => codes.test(status))?.[1] ?? 'rejected';
