import { z } from 'zod';
import { id } from './form.ts';

export const markReadRule = z.union([
  z.object({ ids: z.array(id).min(1).max(200) }),
  z.object({ all: z.literal(true) }),
]);
export type MarkRead = z.output<typeof markReadRule>;
