import { type Word, wordKey } from '../words.ts';

export const QIMO_TASKS = ['summary', 'sort', 'draft_reply'] as const;

/** How long and how large a spoken instruction to Halvo Qimo may be. */
export const QIMO_VOICE_LIMITS = { seconds: 180, bytes: 8 * 1024 * 1024 } as const;

/** What the server suggests before anybody has asked something. */
export const ASK_STARTERS = {
  draft: wordKey('Write a reply draft'),
  done: wordKey('Mark it done'),
  snooze: wordKey('Snooze it until tomorrow morning'),
  toMe: wordKey('Give it to me'),
  mine: wordKey('What needs my reply'),
  drafts: wordKey('Write replies to what needs mine'),
  nobodys: wordKey('Take the tickets that nobody has'),
  automatic: wordKey('Mark automatic emails done that are older than 3 days'),
  waiting: wordKey('Mark done what has waited for 30 days'),
} as const;

export const ASK_KINDS = ['do', 'choose', 'answer', 'sort', 'help'] as const;
export type AskKind = (typeof ASK_KINDS)[number];

export const ASK_ACTIONS = [
  'done',
  'waiting',
  'needs_reply',
  'spam',
  'assign',
  'unassign',
  'category',
  'priority',
  'delete',
  'snooze',
  'remind',
  'reply',
] as const;
export type AskAction = (typeof ASK_ACTIONS)[number];

/** What a step will do. Replies are counted in words of their own. */
export const ASK_STEP_WORDS: Readonly<Record<Exclude<AskAction, 'reply'>, Word>> = {
  done: wordKey('Mark {them} done'),
  waiting: wordKey('Mark {them} waiting'),
  needs_reply: wordKey('Move {them} to Needs reply'),
  spam: wordKey('Mark {them} as spam'),
  assign: wordKey('Give {them} to {who}'),
  unassign: wordKey('Take {them} off whoever has {who}'),
  category: wordKey('File {them} under {category}'),
  priority: wordKey('Set {them} to {level} priority'),
  delete: wordKey('Delete {them}'),
  snooze: wordKey('Snooze {them} until {when}'),
  remind: wordKey('Remind you about {them} {when}'),
};

export const ASK_VIEWS = [
  'needs_reply',
  'waiting',
  'done',
  'automatic',
  'spam',
  'all',
  'snoozed',
  'drafts',
] as const;

/** How many tickets an ask lists and changes at once, and how many reply drafts are written at once. */
export const ASK_LIMITS = { tickets: 200, drafts: 25 } as const;

/** What Halvo Qimo can offer to do by itself from now on. */
export const HABIT_KINDS = [
  'varno.done_from',
  'varno.category_from',
  'varno.assign_from',
  'crm.move_after_task',
  'crm.task_on_stage',
] as const;

/** What a person can say to such an offer. */
export const OFFER_ANSWERS = ['yes', 'not_now', 'never'] as const;
export type OfferAnswer = (typeof OFFER_ANSWERS)[number];
