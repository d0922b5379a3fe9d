import { readdirSync, readFileSync } from 'node:fs';
import { simpleParser } from 'mailparser';
import { outboxFolder } from '#server/domains/mail/public/outbox.ts';

/** What opens the invitations that somebody got by e-mail, the newest last. */
export async function linksTo(email: string): Promise<string[]> {
  const files = readdirSync(outboxFolder()).toSorted();
  const mails = await Promise.all(
    files.map((name) => simpleParser(readFileSync(`${outboxFolder()}/${name}`))),
  );
  return mails
    .filter(({ to }) => [to].flat().some((one) => one?.text === email))
    .map(({ text }) => /#token=([\w-]+)/.exec(text ?? '')?.[1] ?? '');
}
