/** Short answers that Halvo Qimo writes in the manner of the person. */
import type { z } from 'zod';
import { engineTask } from '#server/domains/qimo/public/engine-task.ts';
import { type AtWork, engineWork } from '#server/domains/qimo/public/work.ts';
import { type PhraseTask, phraseAnswerRule, phraseTaskRule } from '#shared/rules/quick-replies.ts';

/**
 * The engine is asked for texts alone, so the rule that its answer must meet leaves the `id` out.
 */
const replyRule = phraseAnswerRule.omit({ id: true });

const phrases = engineTask<PhraseTask, z.output<typeof replyRule>>({
  name: 'quick replies',
  instructions: `You suggest short answers to "message", which somebody else wrote to the person whose own earlier replies are
in "mine". Write as they do: their language, length, greeting and tone. "before" is what was said before it, "names" who is
there. Promise nothing, name no time, price or fact that is not there, and do not repeat what is in "avoid".
In "place" chat: a few words. In ticket and live_chat: one to three sentences to a customer, without a signature.
Answer with {"replies": ["…"]}, as many as "count" says, or none where only the person can know the answer.`,
  input: phraseTaskRule,
  reply: replyRule,
  // Plain rules do not know what somebody would say.
  sample: () => ({ replies: [] }),
});

/**
 * Returns a function rather than the texts themselves: the engine is awaited first, and the
 * tidying happens when that function is called. An answer of [" Sure. ", " "] comes out as
 * ["Sure."], and an empty answer stays an empty list, which the caller shows as no suggestion of
 * this kind.
 */
export const writePhrases = engineWork('quick replies', async (record: PhraseTask, { ask }: AtWork) => {
  const { replies } = await ask(phrases, record);
  return () => replies.map((reply) => reply.trim()).filter(Boolean);
});
