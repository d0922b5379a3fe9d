import { joinSql, type Sql, sql } from '#server/core/database.ts';
import { MESSAGE_ROWS } from '../tables.ts';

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

/** A condition on `ticketMessages` joined with `tickets`: each word is the message's own, or finds its ticket. */
export function messagesFound(search: string): Sql {
  return everyOne(
    wordsOf(search).map((word) => {
      const own = sql`ticketMessages.rowKey in
        (select rowid from messageWords where messageWords match ${`${quoted(word)}*`})`;
      return sql`(${joinSql([named(word), ...numbered(word), own], ' or ')})`;
    }),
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

const names = sql`concat_ws(' ', subject, customerName, customerEmail, clientName)`;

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

function written(word: string): Sql {
  return sql`tickets.rowKey in (select cast(rowid / ${MESSAGE_ROWS} as integer) from messageWords
      where messageWords match ${`${quoted(word)}*`})`;
}

/** As one phrase of the index's own language, in which nothing else has a meaning. */
const quoted = (word: string) => `"${word.replaceAll('"', '""')}"`;
