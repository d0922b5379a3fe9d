/*
 * Checks and cleans the settings of a website's live chat: its look, the questions before a chat,
 * the scripted steps and the knowledge list. Each field is first trimmed and bounded by itself;
 * refinements then compare fields of the same object and put their message on the field to correct
 * through `path`. One failed refinement does not stop the next, so several messages can come back
 * together. The flow leaves most of its checking to `checkChatFlow` and turns what that returns
 * into failures of the same form.
 */
import { z } from 'zod';
import {
  CHAT_FLOW_LIMITS,
  COLLECTED_FIELDS,
  checkChatFlow,
  END_OUTCOMES,
  stepIdPattern,
} from '../vocabulary/chat-flow.ts';
import {
  ASK_MODES,
  BUBBLE_ICONS,
  BUBBLE_SHAPES,
  BUBBLE_SIDES,
  CHAT_CORNERS,
  CHAT_FONTS,
  CHAT_HEADERS,
  CHAT_SIZES,
  CHAT_THEMES,
  CHOICE_STYLES,
  KNOWLEDGE_ANSWER_MAX,
  KNOWLEDGE_KINDS,
  LIVE_CHAT_LIMITS as LIMITS,
  PRE_CHAT_QUESTION_KINDS,
} from '../vocabulary/live-chat.ts';
import { areAllDifferent } from '../vocabulary/polls.ts';
import { inEnglish } from '../words.ts';
import { id, trimmedText } from './form.ts';

const stepId = z.string().regex(stepIdPattern);

/**
 * Trimming and lower-casing come before the pattern, so `#1F3A5F` passes and is kept as `#1f3a5f`.
 * The three-digit form `#fff` is refused.
 */
const colour = z
  .string()
  .trim()
  .toLowerCase()
  .regex(/^#[0-9a-f]{6}$/, inEnglish('A colour like #1f3a5f'));

const bubbleOffset = z.int().min(0).max(LIMITS.bubbleOffset);

/**
 * The refinement sees the trimmed words, so a pill with only blanks counts as having none. The
 * other shapes may go without words.
 */
const bubble = z
  .object({
    color: colour,
    icon: z.enum(BUBBLE_ICONS),
    shape: z.enum(BUBBLE_SHAPES),
    words: trimmedText(0, LIMITS.bubbleWords),
    side: z.enum(BUBBLE_SIDES),
    sideOffset: bubbleOffset,
    bottomOffset: bubbleOffset,
    hideOnPhones: z.boolean(),
  })
  .refine(({ shape, words }) => shape !== 'pill' || words !== '', {
    path: ['words'],
    message: inEnglish('A pill bubble needs words on it.'),
  });

export const liveChatDesignSchema = z.object({
  bubble,
  window: z.object({
    accent: colour,
    theme: z.enum(CHAT_THEMES),
    corners: z.enum(CHAT_CORNERS),
    size: z.enum(CHAT_SIZES),
    font: z.enum(CHAT_FONTS),
    header: z.enum(CHAT_HEADERS),
    showRepNames: z.boolean(),
    quickStarts: z.array(trimmedText(1, LIMITS.quickStart)).max(LIMITS.quickStarts),
  }),
});
export type LiveChatDesign = z.output<typeof liveChatDesignSchema>;

/**
 * The address is trimmed and measured before the URL check. An empty text gets past the first part
 * but is no URL, so a question without a link must send null.
 */
const httpsAddress = trimmedText(0, LIMITS.questionLink).pipe(
  z.url({ protocol: /^https$/, error: inEnglish('An https address') }),
);

/** What a visitor is asked before the chat starts. */
export const preChatQuestionSchema = z
  .object({
    id: stepId,
    kind: z.enum(PRE_CHAT_QUESTION_KINDS),
    label: trimmedText(1, LIMITS.questionLabel),
    hint: trimmedText(0, LIMITS.questionHint).nullable(),
    required: z.boolean(),
    choices: z.array(trimmedText(1, LIMITS.choice)).max(LIMITS.choicesMost),
    choiceStyle: z.enum(CHOICE_STYLES),
    /** Shown with a tick box, such as the team's terms. */
    link: httpsAddress.nullable(),
  })
  .refine(({ kind, choices }) => kind !== 'choice' || choices.length >= LIMITS.choicesLeast, {
    path: ['choices'],
    message: inEnglish('Give at least 2 choices.'),
  })
  .refine(({ kind, choices }) => kind !== 'choice' || areAllDifferent(choices), {
    path: ['choices'],
    message: inEnglish('Each choice once.'),
  })
  .refine(({ kind, choices }) => kind === 'choice' || choices.length === 0, {
    path: ['choices'],
    message: inEnglish('Only a pick-one question has choices.'),
  })
  .refine(({ kind, link }) => kind === 'checkbox' || link === null, {
    path: ['link'],
    message: inEnglish('Only a tick box has a link.'),
  });
/**
 * A question after cleaning: `choices` is empty unless the kind is `choice`, and `link` is null
 * unless it is `checkbox`.
 */
export type PreChatQuestion = z.output<typeof preChatQuestionSchema>;

/**
 * Upper-casing comes before the pattern, so ` de` becomes `DE`. Only the form of two letters is
 * checked, not whether such a country exists.
 */
const countryCode = z
  .string()
  .trim()
  .toUpperCase()
  .regex(/^[A-Z]{2}$/);

const savedVersion = z.int().min(0);

/**
 * Each field may be absent, and so may each one inside `assistant`, so a change can carry a single
 * setting. `design` is the exception: when sent, it must be complete. A list of countries must
 * name at least one, while `questions` and `origins` may be empty. Two questions with the same id
 * fail as a whole list, at `questions`, not at either question.
 */
export const liveChatUpdateSchema = z.object({
  enabled: z.boolean().optional(),
  name: trimmedText(1, LIMITS.name).optional(),
  greeting: trimmedText(1, LIMITS.greeting).optional(),
  awayText: trimmedText(1, LIMITS.greeting).optional(),
  /** The websites that may show the bubble. */
  origins: z.array(trimmedText(1, 200)).max(LIMITS.origins).optional(),
  askName: z.enum(ASK_MODES).optional(),
  askEmail: z.enum(ASK_MODES).optional(),
  questions: z
    .array(preChatQuestionSchema)
    .max(LIMITS.questions)
    .refine((questions) => areAllDifferent(questions.map((question) => question.id)), {
      message: inEnglish('Each question id once.'),
    })
    .optional(),
  /** The `questionsVersion` from which their writer began. Newer questions are not replaced. */
  questionsBasedOn: savedVersion.optional(),
  design: liveChatDesignSchema.optional(),
  allowedCountries: z.array(countryCode).min(1).max(250).optional(),
  assistant: z
    .object({
      enabled: z.boolean(),
      prices: z.boolean(),
      afterHours: z.boolean(),
      /** Who is told about a hot lead. */
      watchers: z.array(id).max(50),
    })
    .partial()
    .optional(),
});
export type LiveChatUpdate = z.output<typeof liveChatUpdateSchema>;

// The bounds of texts and choices are left to `checkChatFlow`, which tells them in words that people can read.
const stepText = z.string().trim();
const step = { id: stepId, text: stepText };
/**
 * Null where no further step follows.
 */
const next = stepId.nullable();
/**
 * `kind` decides which shape applies. `say` and `collect` lead to one next step, `ask` has a next
 * step for each choice, and `end` has none.
 */
const flowStep = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('say'), ...step, next }),
  z.object({ kind: z.literal('ask'), ...step, choices: z.array(z.object({ label: stepText, next })) }),
  z.object({ kind: z.literal('collect'), ...step, field: z.enum(COLLECTED_FIELDS), label: stepText, next }),
  z.object({ kind: z.literal('end'), ...step, outcome: z.enum(END_OUTCOMES) }),
]);

/**
 * `abort` on the limit of steps keeps the check below from running on a flow that is too long: 61
 * steps give the one message about their number and none about single steps.
 */
export const liveChatFlowSchema = z
  .object({
    version: z.literal(1),
    root: stepId.nullable(),
    nodes: z
      .array(flowStep)
      .max(CHAT_FLOW_LIMITS.steps, { error: inEnglish('At most 60 steps.'), abort: true }),
    /** The saved version from which its writer began, 0 before the first. A newer one is not replaced. */
    basedOn: savedVersion.optional(),
  })
  .check(({ value: flow, issues }) => {
    // `checkChatFlow` returns messages by key: `root`, the id of a step, or something else. All of
    // them are added, so that the writer sees every problem at once.
    for (const [key, message] of Object.entries(checkChatFlow(flow))) {
      // The id is turned into the step's place in the list, since failures are told by path. With
      // steps `aaaaaaaa` and `bbbbbbbb`, a message for `bbbbbbbb` gets index 1 and so the path
      // `nodes.1`. A key that belongs to no step gives -1 and lands on the whole list.
      const index = flow.nodes.findIndex((node) => node.id === key);
      const path = key === 'root' ? ['root'] : index < 0 ? ['nodes'] : ['nodes', index];
      issues.push({ code: 'custom', path, message, input: flow });
    }
  });

/**
 * `price` is either null or at least one character, so the refinements need only compare it with
 * null. `body` is never null: an empty text stands for no note, which a `price` row may have and a
 * `qa` row may not.
 */
export const knowledgeItemSchema = z
  .object({
    id: id.optional(),
    kind: z.enum(KNOWLEDGE_KINDS),
    title: trimmedText(1, LIMITS.knowledgeTitle),
    body: trimmedText(0, KNOWLEDGE_ANSWER_MAX),
    price: trimmedText(1, LIMITS.price).nullable(),
  })
  .refine(({ kind, price }) => kind !== 'price' || price !== null, {
    path: ['price'],
    message: inEnglish('A price row needs its price.'),
  })
  .refine(({ kind, price }) => kind !== 'qa' || price === null, {
    path: ['price'],
    message: inEnglish('Only a price row has a price.'),
  })
  .refine(({ kind, body }) => kind !== 'qa' || body !== '', {
    path: ['body'],
    message: inEnglish('Write the answer.'),
  });
export type KnowledgeItem = z.output<typeof knowledgeItemSchema>;

/**
 * An empty list passes. A failure inside an item carries the item's place in its path.
 */
export const liveChatKnowledgeRule = z.object({
  items: z.array(knowledgeItemSchema).max(LIMITS.knowledge),
});
