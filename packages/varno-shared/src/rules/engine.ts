/** What AI engines tell about themselves in their answers. */
import { z } from 'zod';
import { text } from './form.ts';

export const engineInfoRule = z.looseObject({
  provider: text(0, 40),
  model: text(0, 120),
  /** The answer is a sample made without an AI engine. */
  demo: z.boolean(),
});
export type EngineInfo = z.output<typeof engineInfoRule>;

/** The fields that tell where an answer comes from. */
export const answeredBy = { engine: engineInfoRule, product: text(0, 80) };
