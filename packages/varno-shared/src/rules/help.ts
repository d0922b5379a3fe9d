import { z } from 'zod';
import { HELP_TEXT_LIMIT } from '../vocabulary/help.ts';
import { answeredBy } from './engine.ts';
import { emailAddress, id, text, trimmedText } from './form.ts';

/** A visitor without an account starts a help chat on the public help page. */
export const newVisitorHelpRule = z.object({
  firstName: trimmedText(1, 60),
  lastName: trimmedText(1, 60),
  email: emailAddress,
  /** The address of the page they came from, cut where it was too long: any text. */
  page: trimmedText(0, 500).optional(),
});
export type NewVisitorHelp = z.output<typeof newVisitorHelpRule>;

/** A member starts a help chat in the app, having agreed to its terms. */
export const newHelpRule = z.object({
  consent: z.literal(true),
  app: trimmedText(0, 80).optional(),
});

export const helpQuestionRule = z.object({
  text: trimmedText(1, HELP_TEXT_LIMIT),
  clientKey: trimmedText(8, 80),
});

/** The answer that did not help. */
export const helpFailedRule = z.object({ turnId: id });

export const askPersonRule = z.object({ note: trimmedText(0, HELP_TEXT_LIMIT).optional() });

const verdict = {
  /** `team`: a person should take over. */
  route: z.enum(['self', 'team']),
  helped: z.enum(['answered', 'unsure', 'none']),
  engine: answeredBy.engine,
};

/** An answer as the AI engine gives it. */
export const helpAnswerRule = z.looseObject({
  text: text(0, 6000),
  /** The articles used. */
  cited: z.array(text(0, 80)).max(5),
  /** The screenshots to show. */
  shots: z.array(text(0, 40)).max(3),
  ...verdict,
});
export type HelpAnswer = z.output<typeof helpAnswerRule>;

export const shortHelpAnswerRule = z.looseObject({
  text: text(0, 2000),
  cited: z.array(text(0, 80)).max(6),
  ...verdict,
});
