import { all, joinSql, type Sql, sql } from '#server/core/database.ts';
import { MESSAGE_ROWS } from '../tables.ts';
import { apart } from './words-apart.ts';

/**
 * A condition on the table `tickets`: each word stands somewhere in the subject or in the names and addresses of the
 * customer, or is the ticket's number. `inMessages`: words that messages begin with or hold count too.
 */
export function ticketsFound(search: string, inMessages = false): Sql {
  const words = wordsOf(search);
  return everyOne(
    words.map((word) => {
      const places = [
        named(word),
        ...numbered(word),
        ...(inMessages && !ONE_LETTER.test(word) ? [written(word)] : []),
      ];
      return sql`(${joinSql(places, ' or ')})`;
    }),
  );
}

/**
 * The same for somebody who looks for a subject, a person or a number: one of their words has to stand there, and beside it the others may
 * stand in messages.
 */
export function ticketsNamed(search: string): Sql {
  const words = wordsOf(search);
  if (words.length < 2) return ticketsFound(search);
  const anyName = words.flatMap((word) => [named(word), ...numbered(word)]);
  return sql`${ticketsFound(search, true)} and (${joinSql(anyName, ' or ')})`;
}

/** A condition on `ticketMessages` joined with `tickets`: each word is the message's own, or finds its ticket. */
export function messagesFound(search: string): Sql {
  return everyOne(
    wordsOf(search).map((word) => {
      const own = sql`ticketMessages.rowKey in
        (select rowid from messageWords where messageWords match ${beginning(word)})`;
      return sql`(${joinSql([named(word), ...numbered(word), own], ' or ')})`;
    }),
  );
}

/** So few tickets are read sooner than the latest messages are gone through until enough of them match. */
const FEW = 300;

const keysOf = (query: Sql) => all<{ key: number }>(query).map(({ key }) => key);

/** The `rowKey` of each message of the tickets for which the condition holds, unless they are many. */
export function messagesOfFew(condition: Sql): number[] | undefined {
  return messagesOn(keysOf(sql`select rowKey as key from tickets where ${condition} limit ${FEW}`));
}

/** The index holds everybody's messages: of a common word, most are other companies'. */
const MOST_LOOKED_AT = 50_000;

/** The `rowKey` of the newest tickets with a message that has all the words. `visible` is a condition on `tickets`. */
export function ticketsSaying(search: string, visible: Sql): number[] {
  const words = wordsOf(search).filter((word) => !ONE_LETTER.test(word));
  if (words.length === 0) return [];
  const match = words.map(beginning).join(' AND ');
  const said = sql`select cast(rowid / ${MESSAGE_ROWS} as integer) as ticketKey from messageWords
      where messageWords match ${match} order by rowid desc limit ${MOST_LOOKED_AT}`;
  return keysOf(
    sql`select distinct tickets.rowKey as key from (${said}) cross join tickets on tickets.rowKey = ticketKey
        where ${visible} limit ${FEW}`,
  );
}

/**
 * The `rowKey` of the newest tickets for which each of several words stands somewhere: in a name, in the subject or in one of the messages.
 * `visible` is a condition on `tickets`.
 */
export function ticketsWithAll(search: string, visible: Sql): number[] {
  const words = wordsOf(search);
  if (words.length < 2) return [];
  const places = words.map((word) => {
    const said = sql`select cast(rowid / ${MESSAGE_ROWS} as integer) from messageWords
        where messageWords match ${beginning(word)} order by rowid desc limit ${MOST_LOOKED_AT}`;
    const inMessages = ONE_LETTER.test(word) ? [] : [sql`+tickets.rowKey in (select * from (${said}))`];
    return sql`(${joinSql([named(word), ...numbered(word), ...inMessages], ' or ')})`;
  });
  return keysOf(
    sql`select rowKey as key from tickets where ${visible} and ${everyOne(places)}
        order by lastMessageAt desc limit ${FEW}`,
  );
}

/** The same for messages that a search can be about: one rare word is enough. */
export function messagesOfRareWord(organizationId: string, search: string): number[] | undefined {
  for (const word of wordsOf(search).filter((one) => Array.from(one).length >= 3)) {
    const own = keysOf(sql`select rowid as key from messageWords
        where messageWords match ${beginning(word)} limit ${FEW * 10}`);
    const named = keysOf(
      sql`select rowid as key from ticketNames where ticketNames match ${quoted(word)} limit ${FEW}`,
    );
    const numbers = numbered(word).flatMap((isIt) =>
      keysOf(sql`select rowKey as key from tickets where organizationId = ${organizationId} and ${isIt}`),
    );
    const theirs = own.length < FEW * 10 ? messagesOn([...named, ...numbers]) : undefined;
    if (theirs) return [...new Set([...own, ...theirs])];
  }
  return undefined;
}

function messagesOn(tickets: readonly number[]): number[] | undefined {
  if (tickets.length >= FEW) return undefined;
  return keysOf(
    sql`select rowKey as key from json_each(${JSON.stringify(tickets)}) cross join ticketMessages
        on rowKey between value * ${MESSAGE_ROWS} and value * ${MESSAGE_ROWS} + ${MESSAGE_ROWS - 1}`,
  );
}

/** The same for the names and addresses of customers alone. */
export function customersFound(search: string): Sql {
  const words = wordsOf(search);
  const people = sql`concat_ws(' ', customerName, customerEmail)`;
  return everyOne(words.map((word) => named(word, people, 'people : ')));
}

/** Words in all messages begin with it. */
const ONE_LETTER = /^[a-z\d]$/i;
/** So many find what is meant, and each further one would keep everyone else waiting. */
const MOST_WORDS = 10;

/** The index reads no further than a control character. */
const wordsOf = (search: string) =>
  [...new Set(search.split(/[\s\p{Cc}]+/u).filter(Boolean))].slice(0, MOST_WORDS);
const everyOne = (conditions: readonly Sql[]) => joinSql([sql`true`, ...conditions], ' and ');

const names = sql`concat_ws(' ', tickets.subject, customerName, customerEmail, clientName)`;

/** The index knows names by their groups of three characters. */
function named(word: string, within = names, column = ''): Sql {
  if (Array.from(word).length >= 3) {
    return sql`tickets.rowKey in
      (select rowid from ticketNames where ticketNames match ${column + quoted(word)})`;
  }
  const part = `%${word.replace(/[\\%_]/g, '\\$&')}%`;
  return sql`${within} like ${part} escape '\\'`;
}

function numbered(word: string): Sql[] {
  const number = /^#?(\d{1,12})$/.exec(word)?.[1];
  return number ? [sql`number = ${Number(number)}`] : [];
}

/** The plus keeps the tickets in their order: of a common word, looking up each of its thousands of tickets takes far longer. */
function written(word: string): Sql {
  return sql`+tickets.rowKey in (select cast(rowid / ${MESSAGE_ROWS} as integer) from messageWords
      where messageWords match ${beginning(word)})`;
}

/** What begins with the word. */
const beginning = (word: string) => `${quoted(apart(word))}*`;

/** As one phrase of the index's own language, in which nothing else has a meaning. */
const quoted = (word: string) => `"${word.replaceAll('"', '""')}"`;
