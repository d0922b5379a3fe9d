import { z } from 'zod';
import { inEnglish } from '../words.ts';

export const aiConsentRule = z.object({ agree: z.boolean() });

/** How much the AI engine may do in a month, in its tokens. Null: as much as usual. */
export const qimoLimitRule = z.object({ monthlyTokens: z.int().min(1_000_000).nullable() });

export const aiSwitchesRule = z
  .object({
    enabled: z.boolean(),
    autoDrafts: z.boolean(),
    quickReplies: z.boolean(),
    autoAssign: z.boolean(),
  })
  .partial()
  .refine((switches) => Object.keys(switches).length > 0, inEnglish('Nothing to change.'));
export type AiSwitches = z.output<typeof aiSwitchesRule>;
