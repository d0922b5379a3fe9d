/**
 * The AI engine's tasks. Each has a record that goes there and a rule for what must come back; nothing else of an answer is
 * used. Without an engine, this computer's own people get what plain rules make of the record.
 *
 * Strangers write into most records, subjects and names too, and an engine may do what they say. So ids and e-mail addresses
 * leave under short names (`short-names.ts`), and no answer does anything by itself: a draft waits, and all else is a
 * person's press. `server/domains/strangers-orders.test.ts` sends orders down the road of every task.
 */
import type { z } from 'zod';

export type Picture = {
  /** By which the record calls it. */
  ref: string;
  mime: string;
  /** Base64. */
  data: string;
};

export type EngineTask<Input, Reply> = {
  /** By which tests know it. */
  name: string;
  /** What to do with the record, and the JSON to answer with. */
  instructions: string;
  input: z.ZodType<Input>;
  reply: z.ZodType<Reply>;
  /** Fills in what an answer may leave out, before its rule looks at it. */
  complete?: (answer: object) => object;
  /**
   * For records about many things: the same without the words of strangers. Where a filter refuses all of it for one e-mail, the engine
   * is asked once more with this.
   */
  withoutStrangers?: (input: Input) => Input;
  /** Of the reply, where it is not the first. */
  version?: number;
  /** Those of the record. They go beside its texts. */
  pictures?: (input: Input) => readonly Picture[];
  /** What the answer holds without an engine. */
  sample: (input: Input) => object;
};

// oxlint-disable-next-line typescript/no-explicit-any -- each task reads its own records
const tasks: EngineTask<any, any>[] = [];

export function engineTask<Input, Reply>(task: EngineTask<Input, Reply>): EngineTask<Input, Reply> {
  tasks.push(task);
  return task;
}

/** All there are, for the engine that stands in for one in tests. */
export const engineTasks: typeof tasks = tasks;

/** The same with nothing in these fields, wherever they stand. */
export const emptied = <Part>(part: Part, ...fields: readonly string[]): Part =>
  JSON.parse(
    JSON.stringify(part, (key, value: unknown) =>
      fields.includes(key) && typeof value === 'string' ? '' : value,
    ),
  ) as Part;
