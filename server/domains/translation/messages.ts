/**
 * Each text is translated once into each language, for everyone who reads it. What was made of it is kept with the words that
 * it was made from: an edited message gets a new translation.
 */
import { createHash } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, run, sql, write } from '#server/core/database.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { shownText } from '#server/domains/mail/public/shown-text.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { Language } from '#shared/languages.ts';
import type { TranslatableKind, Translation } from '#shared/records/translation.ts';
import type { TranslationsAsked } from '#shared/rules/translation.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { translateText } from './public/translator.ts';

/**
 * One row for a message and a language, so a translation of edited words replaces the one before
 * it. Rows without a text are kept too: they record that there was nothing to translate.
 */
export const translationTables = {
  'translated messages': `
  create table translations (
    recordId text not null,                   -- the message of team chat, or the e-mail
    language text not null,
    organizationId text not null references organizations on delete cascade,
    writtenHash text not null,                -- of the words that it was made from
    writtenIn text,                           -- null where there was nothing to translate
    text text,
    numbers text,
    primary key (recordId, language)
  ) strict, without rowid;`,
};

type Written = {
  kind: TranslatableKind;
  id: string;
  organizationId: string;
  text: string;
  /** Of an e-mail. */
  html: string | null;
};
/**
 * Where text is null the message was looked at and left alone, and it is not tried again until its
 * words change. Then numbers is null too, as it is for a translation without numbers.
 */
type Kept = {
  recordId: string;
  writtenHash: string;
  writtenIn: string | null;
  text: string | null;
  numbers: 'ok' | 'mismatch' | null;
};

/** Whatever takes longer is asked for again, so that the rest shows meanwhile. */
const WAIT_MS = 8000;
/** Nobody reads on in a message like this, and the translator would be at it for minutes. */
const LONGEST = 20_000;

/** What the translator works on, by the message and the language. */
const underway = new Map<string, Promise<Kept>>();

export async function translationsFor(
  member: Member,
  { target, items }: TranslationsAsked,
): Promise<Translation[]> {
  const idsOf = (kind: TranslatableKind) => items.flatMap((item) => (item.kind === kind ? item.id : []));
  // Ids that the member may not read drop out here, and the answer has no entry for them.
  // Everything below works on this list, so no kept translation gets past the check.
  const written = [...chatTexts(member, idsOf('chat')), ...emailTexts(member, idsOf('email'))];
  const kept = new Map(
    all<Kept>(
      sql`select * from translations
          where language = ${target} and recordId in ${anyOf(written.map(({ id }) => id))}`,
    ).map((row) => [row.recordId, row]),
  );
  // One timer for the whole call, so the answer waits about eight seconds in all and not for each
  // message. Without ref it does not keep the process alive.
  const late = wait(WAIT_MS, 'waiting' as const, { ref: false });
  return Promise.all(
    written.map(async (message): Promise<Translation> => {
      const known = kept.get(message.id);
      const { kind, id } = message;
      // A kept row counts while its hash is that of the present words. A failure is turned into a
      // value, since a rejection would take the other messages of the call down with it. Whatever
      // loses the race goes on and is stored for the next time.
      const made =
        known?.writtenHash === hashOf(message.text)
          ? known
          : await Promise.race([translateOnce(message, target).catch(() => 'failed' as const), late]);
      // A string is the state itself, 'failed' or 'waiting'; neither is stored.
      if (typeof made === 'string') return { kind, id, state: made, text: null, from: null };
      const { writtenIn: from, text, numbers } = made;
      if (text === null) return { kind, id, state: 'left_alone', text, from };
      return { kind, id, state: 'translated', text, from, ...(numbers && { numbers }) };
    }),
  );
}

const chatTexts = (member: Member, ids: readonly string[]): Written[] =>
  all<Written>(
    sql`select 'chat' as kind, id, organizationId, text, null as html from messages
        where id in ${anyOf(ids)} and deletedAt is null and ${readableMessages(member)}`,
  );

const emailTexts = (member: Member, ids: readonly string[]): Written[] =>
  all<Written>(
    sql`select 'email' as kind, ticketMessages.id, ticketMessages.organizationId, text, html
        from ticketMessages join tickets on tickets.id = ticketId
        where ticketMessages.id in ${anyOf(ids)} and ${visibleTickets(member)}`,
  );

/**
 * The hash is part of the key, so somebody who reads an edited message does not get the work begun
 * on its old words. The entry goes when the work ends, also after a failure, so the next reader
 * starts a new attempt.
 */
function translateOnce(message: Written, language: Language): Promise<Kept> {
  const key = `${message.id} ${language} ${hashOf(message.text)}`;
  const making = underway.get(key) ?? translate(message, language).finally(() => underway.delete(key));
  // Runs before the removal above can, as that waits for the promise to settle. For work already
  // underway it puts the same promise back.
  underway.set(key, making);
  return making;
}

async function translate(message: Written, language: Language): Promise<Kept> {
  const { kind, id, organizationId, text } = message;
  // Of an e-mail what its reader sees, without the earlier messages that it repeats.
  const words = kind === 'chat' ? text : splitQuoted(shownText(message, LONGEST + 1)).fresh;
  // A text that is too long is stored like one with nothing to translate, so it is not measured
  // again for each reader.
  const translated = words.length > LONGEST ? null : await translateText(words, language);
  // The hash is of the whole text and not of the words picked from it, because translationsFor
  // compares it with the hash of message.text.
  const made: Kept = {
    recordId: id,
    writtenHash: hashOf(text),
    writtenIn: translated?.from ?? null,
    text: translated?.text ?? null,
    numbers: translated && translated.numbers !== 'none' ? translated.numbers : null,
  };
  write(() =>
    run(
      // Unless the message was deleted meanwhile.
      sql`insert or replace into translations
            (recordId, language, organizationId, writtenHash, writtenIn, text, numbers)
          select ${id}, ${language}, ${organizationId}, ${made.writtenHash}, ${made.writtenIn}, ${made.text},
            ${made.numbers}
          where exists (select 1 from messages where id = ${id} and deletedAt is null)
            or exists (select 1 from ticketMessages where id = ${id})`,
    ),
  );
  // Those who wait get the result even if the message has gone and nothing was stored.
  return made;
}

/**
 * 22 characters of base64url hold 132 bits, ample to tell texts apart. Another length or algorithm
 * would match no kept row, and each message would be translated again when next read.
 */
const hashOf = (text: string): string => createHash('sha256').update(text).digest('base64url').slice(0, 22);
