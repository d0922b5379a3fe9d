import { type Word, wordKey } from '../words.ts';

export const RULE_FIELDS = ['from', 'subject', 'body', 'subject_or_body', 'mailbox'] as const;
export type RuleField = (typeof RULE_FIELDS)[number];

export const RULE_FIELD_LABELS: Record<RuleField, Word> = {
  from: wordKey('Sender’s address'),
  subject: wordKey('Subject'),
  body: wordKey('Message'),
  subject_or_body: wordKey('Subject or message'),
  mailbox: wordKey('Mailbox'),
};

export const RULE_CONDITION_OPS = ['contains', 'ends_with', 'has_any_word', 'is'] as const;
export type RuleConditionOp = (typeof RULE_CONDITION_OPS)[number];

export const RULE_RUNS_ON = ['new_ticket', 'every_customer_email'] as const;
export type RuleRunsOn = (typeof RULE_RUNS_ON)[number];

export const RULE_RUNS_ON_LABELS: Record<RuleRunsOn, Word> = {
  new_ticket: wordKey('New tickets only'),
  every_customer_email: wordKey('Every email from the customer, replies too'),
};

/** The status that a rule may give: the others are for people to decide. */
export const RULE_STATUSES = ['done', 'spam'] as const;
export type RuleStatus = (typeof RULE_STATUSES)[number];

export const RULE_LIMITS = { name: 80, conditions: 5, value: 500 } as const;

/** Categories and rules to begin with, for this kind of company. */
export const STARTER_SETS = ['accounting', 'general'] as const;
export type StarterSet = (typeof STARTER_SETS)[number];
