/** Makes mailboxes for tests; everyone on the team sees them unless `people` are chosen. */
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { simpleParser } from 'mailparser';
import { now } from '#server/core/clock.ts';
import { type Columns, insert, write } from '#server/core/database.ts';
import type { Folder } from '../reading/places.ts';
import { takeIn } from '../reading/take-in.ts';
import type { Receiver } from './incoming-mail.ts';
import { outboxFolder } from './outbox.ts';

export function makeMailbox(
  organizationId: string,
  people?: readonly { membershipId: string }[],
  columns: Columns<'mailboxes'> = {},
): string {
  const id = randomUUID();
  const access = people ? 'chosen' : 'team';
  write(() => {
    const mailbox = { id, organizationId, name: 'Service', address: `${id}@test.example`, access };
    insert('mailboxes', { ...mailbox, createdAt: now(), ...columns });
    for (const { membershipId } of people ?? []) {
      insert('mailboxPeople', { mailboxId: id, membershipId, organizationId });
    }
  });
  return id;
}

/** An e-mail as mail servers hand it out: its headers, then its text. */
export function rawMail(headers: Readonly<Record<string, string>>, text = 'Hello'): Buffer {
  const all = {
    'Message-ID': `<${randomUUID()}@mail.example>`,
    From: 'Helen Ashworth <helen@mail.example>',
    ...headers,
  };
  const lines = Object.entries(all).map(([name, value]) => `${name}: ${value}\n`);
  return Buffer.from(`${lines.join('')}\n${text}`.replaceAll('\n', '\r\n'));
}

/** Brings it in as if the mailbox had just received it. */
export const receive = (mailbox: Receiver, mail: Buffer): Promise<boolean> => takeIn(mailbox, mail, now());

let lastUid = 0;

/** The same for what lies in its folder of sent e-mails, or has been there for long. */
export function findMail(
  mailbox: Receiver,
  mail: Buffer,
  {
    folder = 'inbox',
    at = now(),
    isHistoric = false,
  }: { folder?: Folder; at?: string; isHistoric?: boolean },
): Promise<boolean> {
  lastUid += 1;
  return takeIn(mailbox, mail, at, { place: { folder, uidValidity: '1', uid: lastUid }, isHistoric });
}

/** What the app itself mailed to somebody, the newest last. */
export async function appEmailsTo(address: string): Promise<{ subject: string; text: string }[]> {
  const names = existsSync(outboxFolder()) ? readdirSync(outboxFolder()).toSorted() : [];
  const mails = await Promise.all(
    names
      .map((name) => readFileSync(join(outboxFolder(), name), 'utf8'))
      .filter((mail) => mail.includes(address))
      .map((mail) => simpleParser(mail)),
  );
  return mails
    .filter(({ to }) => [to].flat().some((one) => one?.text === address))
    .map(({ subject = '', text = '' }) => ({ subject, text }));
}
