import { z } from 'zod';
import { areAllDifferent, POLL_LIMITS } from '../vocabulary/polls.ts';
import { inEnglish } from '../words.ts';
import { attempt, neededText, trimmedText } from './form.ts';

/** The `poll` of a chat message. */
export const newPollRule = z.object({
  question: neededText(POLL_LIMITS.question, inEnglish('Ask a question.')),
  options: z
    .array(trimmedText(1, POLL_LIMITS.optionLength))
    .min(2, inEnglish('Give at least two answers.'))
    .max(POLL_LIMITS.options)
    .refine(areAllDifferent, inEnglish('Each answer only once.')),
  multiple: z.boolean().default(false),
  anonymous: z.boolean().default(false),
});

/** The indexes of the answers picked; an empty list takes the vote back. */
export const pollVoteRule = z.object({
  options: z
    .array(
      z
        .int()
        .min(0)
        .max(POLL_LIMITS.options - 1),
    )
    .max(POLL_LIMITS.options),
});

/** A chat message that asks something. */
export const pollMessageRule = z.object({ poll: newPollRule, ...attempt });
