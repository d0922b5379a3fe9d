/** Marks drawn on a page that is being presented, in the page's own units. */
import { z } from 'zod';
import { inEnglish } from '../words.ts';
import { id } from './form.ts';

const markId = z.string().regex(/^[A-Za-z0-9_-]{1,32}$/);
const slide = z.int().min(0).max(5000);
const coordinate = z.number().min(-100_000).max(100_000);

const stroke = {
  id: markId,
  color: z.string().regex(/^#[0-9a-fA-F]{6}$/),
  width: z.number().min(0.1).max(200),
  alpha: z.number().min(0).max(1),
};

/** A finished mark. Without a shape it is a line drawn by hand. */
export const slideMarkRule = z
  .object({
    ...stroke,
    /** x and y in turn. */
    pts: z.array(z.number()).min(2).max(4000),
    shape: z.enum(['line', 'arrow', 'rect', 'ellipse']).optional(),
  })
  .refine(({ shape, pts }) => !shape || pts.length === 4, inEnglish('A shape has two corners.'));
export type SlideMark = z.output<typeof slideMarkRule>;

/** What people in a call send each other about the marks on the presented file `f`. */
export const callMarkMessageRule = z.discriminatedUnion('t', [
  z.object({
    t: z.literal('ink'),
    f: id,
    slide,
    ...stroke,
    pts: z.array(coordinate).min(2).max(4000),
  }),
  z.object({ t: z.literal('mark'), f: id, slide, mark: slideMarkRule }),
  z.object({ t: z.literal('erase'), f: id, slide, ids: z.array(markId).min(1).max(400) }),
  z.object({ t: z.literal('clear'), f: id, slide }),
  /** Null when the pointer is gone. */
  z.object({ t: z.literal('laser'), f: id, slide, x: coordinate.nullable(), y: coordinate.nullable() }),
  z.object({ t: z.literal('reset'), f: id }),
  z.object({ t: z.literal('hello'), f: id }),
]);
export type CallMarkMessage = z.output<typeof callMarkMessageRule>;
