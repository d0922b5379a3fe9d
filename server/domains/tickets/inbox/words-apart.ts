/**
 * Japanese and Chinese put no spaces between their words, and an index that goes by spaces knows whole sentences alone. For it each of their
 * signs is a word; whoever looks for "電池" finds these two, one after the other.
 */
import { all, anyOf, get, run, sql, writeLightly } from '#server/core/database.ts';
import { keepIndex } from '#server/core/keep-index.ts';

const SIGN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]/gu;

export const apart = (text: string): string => text.replace(SIGN, ' $& ').trim();

export const keepWordsApart = () => keepIndex({ name: 'ticket messages', take: takeApart, atOnce: 50 });

/** The newest first. Answers how many there were. */
export function takeApart(most: number): number {
  if (!get(sql`select 1 from unspacedMessages limit 1`)) return 0;
  return writeLightly(() => {
    const keys = all<{ rowKey: number }>(
      sql`select rowKey from unspacedMessages order by rowKey desc limit ${most}`,
    ).map(({ rowKey }) => rowKey);
    const messages = all<{ rowKey: number; text: string }>(
      sql`select rowKey, text from ticketMessages where rowKey in ${anyOf(keys)}`,
    );
    for (const { rowKey, text } of messages) {
      run(sql`update messageWords set text = ${apart(text)} where rowid = ${rowKey}`);
    }
    run(sql`delete from unspacedMessages where rowKey in ${anyOf(keys)}`);
    return keys.length;
  });
}
