/** Reads an e-mail as mail servers hand it out. */
import { createHash } from 'node:crypto';
import type { AddressObject, Attachment, ParsedMail, StructuredHeader } from 'mailparser';
import { emailAddress } from '#shared/rules/form.ts';
import { downloadName, type FileKind } from '#shared/vocabulary/files.ts';
import { ATTACHED_MARK } from '#shared/vocabulary/quote-heads.ts';
import { isAutomatic, isAutomaticAnswer } from './automatic-mail.ts';
import { type CleanHtml, cleanHtml } from './clean-html.ts';
import { type DeliveryReport, deliveryReportIn } from './delivery-reports.ts';
import { bareId, formerIdsIn } from './message-ids.ts';
import { parseMail } from './old-letters.ts';

export type Person = { name: string | null; email: string | null };
export type MailFile = { name: string; content: Uint8Array; cid: string | undefined };

export type Mail = {
  /** The same for every copy of an e-mail, wherever a mail server moves it. */
  mark: string;
  /** Without its angle brackets, as all of these. */
  messageId: string | null;
  /** What it was called before its mail server gave it that name. */
  formerIds: string[];
  /** What it answers comes last. */
  references: string[];
  subject: string | null;
  from: Person;
  replyTo: Person | null;
  to: string[];
  cc: string[];
  /** Of one that we sent. */
  bcc: string[];
  text: string;
  html: CleanHtml | null;
  files: MailFile[];
  isAutomatic: boolean;
  isAutomaticAnswer: boolean;
  report: DeliveryReport | undefined;
};

const LONGEST_TEXT = 500_000;
const LONGEST_SUBJECT = 300;
const LONGEST_NAME = 200;
/** Of an e-mail that is only kept as it came. */
const LONGEST_HEAD = 100_000;
const MOST_HEAD_LINES = 1000;
/** Of one e-mail. */
export const MOST_FILES = 100;

const UNREAD = 'This email could not be read. It is attached as it came.';

/** `whole`: the e-mail as it came, where `source` is only a part of it. */
export async function readMail(source: Buffer, ownAddress: string, whole = source): Promise<Mail> {
  const mail = await parseMail(source, {
    skipHtmlToText: true,
    skipTextLinks: true,
    skipImageLinks: true,
    keepCidLinks: true,
    keepDeliveryStatus: true,
    checksumAlgo: false,
    // Of an e-mail in this one, such as a certified one in its receipt.
    formatDateString: (date) => `${date.toUTCString()}${ATTACHED_MARK}`,
  });
  const [from = nobody] = peopleIn(mail.from);
  const [replyTo = null] = peopleIn(mail.replyTo);
  const html = mail.html ? cleanHtml(mail.html) : undefined;
  const words = textOf(mail.text?.trim() ?? '', html?.text ?? '');
  // Whatever is too much to show can still be opened.
  const isTooMuch =
    (!html && mail.html) || words.length > LONGEST_TEXT || mail.attachments.length > MOST_FILES;
  const isUnread = !words && !mail.html && mail.attachments.length === 0 && hasOtherParts(mail, source);
  const instead = isTooMuch ? 'This email is too much to show. It is attached as it came.' : '';
  const text = words || (isUnread ? UNREAD : instead);
  const files = mail.attachments.slice(0, MOST_FILES).map(fileFrom);
  return {
    mark: markOf(mail, whole),
    messageId: mail.messageId ? bareId(mail.messageId) : null,
    formerIds: formerIdsIn(mail.headers),
    references: [mail.references ?? [], mail.inReplyTo ?? [], openedIn(mail)].flat().map(bareId),
    subject: oneLine(mail.subject ?? '', LONGEST_SUBJECT) || null,
    from,
    replyTo,
    to: addressesIn(mail.to),
    cc: addressesIn(mail.cc),
    bcc: addressesIn(mail.bcc),
    text: text.slice(0, LONGEST_TEXT).replaceAll('\0', '').toWellFormed(),
    html: html ?? null,
    files: isTooMuch || isUnread ? [...files, wholeMail(source)] : files,
    isAutomatic: isAutomatic(
      mail.headers,
      { email: from.email, replyTo: replyTo?.email ?? null },
      ownAddress,
    ),
    isAutomaticAnswer: isAutomaticAnswer(mail.headers),
    report: await deliveryReportIn(mail),
  };
}

/** Some programs put another line between the parts than they say, and none of them is found. */
function hasOtherParts({ headers }: ParsedMail, source: Buffer): boolean {
  const type = headers.get('content-type') as StructuredHeader | undefined;
  if (!type?.value?.startsWith('multipart/')) return false;
  const lines = source.toString('latin1', 0, LONGEST_TEXT).split(/\r?\n/);
  const body = lines.slice(lines.indexOf('') + 1);
  const start = body.findIndex((line) => line.startsWith(`--${type.params?.boundary}`));
  return body.slice(Math.max(0, start)).some((line) => !/^(?:--|[\w-]+:|\s|$)/.test(line));
}

/** An e-mail that cannot be read, with what its first lines tell and itself as a file. */
export async function mailAsItCame(source: Buffer, ownAddress: string): Promise<Mail> {
  const lines = source.toString('latin1', 0, LONGEST_HEAD).split(/\r?\n/, MOST_HEAD_LINES);
  const end = lines.indexOf('');
  const head = [...(end < 0 ? lines : lines.slice(0, end)), '', ''].join('\r\n');
  const mail = await readMail(Buffer.from(head, 'latin1'), ownAddress, source);
  return { ...mail, text: UNREAD, html: null, files: [wholeMail(source)], report: undefined };
}

/** What a mail program says was opened. Some name it nowhere else. */
function openedIn({ attachments }: ParsedMail): string[] {
  const receipt = attachments.find(({ contentType }) => contentType === 'message/disposition-notification');
  const [, id] = /^original-message-id:\s*(<[^>]*>)/im.exec(receipt?.content.toString() ?? '') ?? [];
  return id ? [id] : [];
}

/** Some senders only write a line or nothing for those who do not see their HTML. */
const textOf = (plain: string, fromHtml: string) => (plain.length * 2 < fromHtml.length ? fromHtml : plain);

const wholeMail = (content: Buffer): MailFile => ({ name: 'Email.eml', content, cid: undefined });

/** Some senders give every e-mail the same Message-ID, and some give none: then what it says makes it another one. */
export function markOf(
  { headerLines, messageId }: Pick<ParsedMail, 'headerLines' | 'messageId'>,
  whole: Uint8Array,
): string {
  const hash = createHash('sha256');
  for (const name of ['message-id', 'date', 'from', 'subject']) {
    const line = headerLines.find(({ key }) => key === name)?.line ?? '';
    hash.update(`${line.replace(/\s+/g, ' ').trim()}\n`);
  }
  return hash.update(messageId ? '' : whole).digest('base64url');
}

const nobody: Person = { name: null, email: null };

function peopleIn(header: AddressObject | AddressObject[] | undefined): Person[] {
  const people = [header ?? []].flat().flatMap(({ value }) => value);
  return people
    .flatMap((person) => person.group ?? person)
    .map(({ name, address }) => ({
      name: oneLine(name, LONGEST_NAME) || null,
      // Somebody may have written several into one, and an answer would go to all of them.
      email: emailAddress.safeParse(address).data ?? null,
    }));
}

const addressesIn = (header: AddressObject | AddressObject[] | undefined): string[] => [
  ...new Set(peopleIn(header).flatMap(({ email }) => email ?? [])),
];

/** Marks that turn the direction of writing would turn the words around a name too. */
const oneLine = (text: string, most: number): string =>
  text
    .replace(/[\u202A-\u202E\u2066-\u2069]/g, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim()
    .slice(0, most)
    .toWellFormed();

/** The kinds of files that come without a name, or with one that does not tell what they are. */
const KINDS: Readonly<Record<string, FileKind>> = {
  'image/png': 'png',
  'image/jpeg': 'jpeg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/heic': 'heic',
  'application/pdf': 'pdf',
};
const OTHER_NAMES: Readonly<Record<string, string>> = {
  'message/rfc822': 'Email.eml',
  'text/calendar': 'Invitation.ics',
};

export function fileFrom(file: Pick<Attachment, 'filename' | 'contentType' | 'content' | 'cid'>): MailFile {
  const { filename, contentType, content, cid } = file;
  // The library answers something else for a part that does not say its own.
  const type = (contentType || '').toLowerCase();
  const name = filename?.trim() || OTHER_NAMES[type] || (type.startsWith('image/') ? 'Picture' : 'File');
  return { name: downloadName(name, KINDS[type] ?? 'file'), content, cid };
}
