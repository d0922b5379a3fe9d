import { z } from 'zod';
import { boardFormats } from '../vocabulary/boards.ts';
import { id, text, trimmedText } from './form.ts';

export const newBoardRule = z.object({
  title: trimmedText(1, 120),
  format: z.enum(boardFormats),
  /** The conversation that gets the board as a PDF when it is finished. */
  finishTo: id.optional(),
  /** The first day of a calendar. */
  start: z
    .string()
    .regex(/^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])$/)
    .optional(),
  /** The language in which a calendar names its days. */
  locale: text(0, 35)
    .regex(/^[a-z]{2,3}(?:-[a-z0-9]{1,8})*$/i)
    .optional(),
});
export type NewBoardRequest = z.output<typeof newBoardRule>;
