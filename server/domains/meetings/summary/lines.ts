/** What was said in a meeting, as the AI engine reads it. */
import { z } from 'zod';
import { all, sql } from '#server/core/database.ts';
import { text } from '#shared/rules/form.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';

/** `line`: by which answers name it. */
export type SaidLine = { line: number; who: string; text: string };

export const saidLineRule: z.ZodType<SaidLine> = z.object({
  line: z.int().min(0),
  who: text(0, limits.owner),
  text: text(0, limits.line),
});

type Row = SaidLine & { sample: number };

/** In the order in which they were said. `after`: only those that were written down later than this one. */
export const saidIn = (meetingId: string, after = -1): Row[] =>
  all<Row>(
    sql`select seq as line, coalesce(displayName, label) as who, text, sample from meetingLines
          left join memberships on memberships.id = personId left join users on users.id = userId
        where meetingId = ${meetingId} and seq > ${after} order by at, seq`,
  ).map((line) => ({ ...line, who: line.who.slice(0, limits.owner).toWellFormed() }));

export const lengthOf = (lines: readonly SaidLine[]): number =>
  lines.reduce((length, { who, text }) => length + who.length + text.length, 0);

/** The engine says a little more than there is room for, and leaves out what is empty. None of that makes an answer worthless. */
export const cut = (most: number) =>
  z
    .string()
    .nullish()
    .transform((value) => (value ?? '').trim().slice(0, most).toWellFormed());

export const some = <Item extends z.ZodType>(item: Item, most: number) =>
  z.preprocess((list) => (Array.isArray(list) ? (list as unknown[]).slice(0, most) : []), z.array(item));

export const lineNumber = z.int().min(0).nullable().catch(null);
