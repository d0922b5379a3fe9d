/**
 * What goes to the AI engine when somebody asks Sibbo something, and what comes back: look-ups to be made first, or the answer.
 * Each part of an answer belongs to the version that brought it.
 */
import { z } from 'zod';
import { LANGUAGES } from '../languages.ts';
import {
  AGENT_ASKS,
  DICTATE_TARGETS,
  sibboAgentLimits as limits,
  MEMORY_KINDS,
} from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { answeredBy } from './engine.ts';
import { id, text, time, trimmedText } from './form.ts';
import { type AgentProposal, memoryAbout, memoryText, proposalRule } from './sibbo-actions.ts';
import { type AgentLookup, lookupDoneRule, lookupRule, shortId } from './sibbo-lookups.ts';
import { answerFields, calendarDay, questionFields, timeZoneName } from './sibbo-talk.ts';

export const agentProtocolVersion = z.literal([2, 3, 4, 5, 6, 7, 8]);
/** Of what goes out today. */
export const AGENT_VERSION = 8;

const ability = z.boolean();
const LONGEST_NAME = 160;

export const agentInputRule = z.object({
  version: agentProtocolVersion,
  ask: z.enum(AGENT_ASKS),
  ...questionFields,
  /** The same words in English, where a button asked in another language. */
  english: text(1, limits.words).optional(),
  /** In which the person uses the app. */
  language: z.enum(LANGUAGES).optional(),
  person: z.object({
    firstName: trimmedText(0, 80).nullable(),
    nickname: trimmedText(0, limits.nickname).nullable().optional(),
  }),
  when: z.object({ today: calendarDay, timeZone: timeZoneName.nullable(), now: time }),
  focus: z.object({ ticketId: id.nullable(), dictate: z.enum(DICTATE_TARGETS).nullable() }),
  abilities: z.object({
    tickets: ability,
    crm: ability,
    money: ability,
    meetings: ability,
    boards: ability,
    files: ability.optional(),
    chatBoards: ability.optional(),
    calendar: ability.optional(),
  }),
  /** Of the CRM's amounts. Null before the CRM has told it. */
  currency: z
    .string()
    .regex(/^[A-Z]{3}$/)
    .nullable()
    .optional(),
  /** What was looked up so far, with what came of it. */
  rounds: z
    .array(z.object({ lookups: z.array(lookupDoneRule).min(1).max(limits.lookups) }))
    .max(limits.rounds),
  /** What Sibbo remembers about the person. */
  me: z
    .object({
      memories: z
        .array(z.object({ id, text: trimmedText(0, limits.memoryText), on: calendarDay }))
        .max(limits.myMemories),
    })
    .optional(),
  team: z
    .array(
      z.object({
        firstName: trimmedText(0, limits.teamName),
        /** The whole one: two may share the first. */
        name: trimmedText(0, LONGEST_NAME).optional(),
        role: z.enum(['owner', 'admin', 'staff']),
        id: id.optional(),
        nickname: trimmedText(0, limits.nickname).nullable().optional(),
        me: z.boolean().optional(),
      }),
    )
    .max(limits.team)
    .optional(),
  /** The card whose words are to be written anew, as the person left it. */
  card: proposalRule.optional(),
  /** What was proposed before and waits, as the person left it. The new answer takes its place. */
  cards: z.array(proposalRule).max(limits.replaces).optional(),
  /** Tickets that the person took out of it. */
  leftOutIds: z.array(id).max(limits.leftOut).optional(),
  /** Of new tickets that are given out: who can have them, and who answered their senders last. */
  takers: z.array(z.object({ ticketIds: z.array(id), personIds: z.array(id) })).optional(),
  answeredBefore: z.array(z.object({ ticketId: id, personId: id })).optional(),
});
export type AgentEngineInput = z.output<typeof agentInputRule>;

const isNewLookup = (lookup: AgentLookup): boolean =>
  lookup.tool === 'calendar.events' || (lookup.tool === 'calendar.free' && 'with' in lookup.args);

const agentLookupReply = z
  .object({
    version: agentProtocolVersion,
    kind: z.literal('lookup'),
    lookups: z.array(lookupRule).min(1).max(limits.lookups),
    ...answeredBy,
  })
  .refine(
    ({ version, lookups }) => version >= 8 || !lookups.some(isNewLookup),
    inEnglish('a lookup before version 8 never asks for a version 8 part'),
  );

const VERSION_4: readonly string[] = ['memory.save', 'memory.sorted', 'crm.client_type', 'crm.contact'];

const drawsCalendarOfDay = ({ kind, payload }: AgentProposal): boolean =>
  kind === 'board.make' && payload.parts.some((part) => part.kind === 'calendar' && 'day' in part);

const agentAnswer = z.object({
  version: agentProtocolVersion,
  kind: z.literal('answer'),
  ...answerFields,
  proposals: z.array(proposalRule).max(limits.proposals),
  sources: z
    .array(
      z.object({
        lookupId: shortId,
        kind: z.enum(['ticket', 'client', 'invoice', 'task', 'meeting', 'promise', 'file']),
        id,
        label: text(0, 120),
      }),
    )
    .max(limits.sources),
  /** Look-ups whose results the person sees. */
  cards: z.array(shortId).max(limits.cards),
  noticed: z
    .array(
      z.object({
        about: memoryAbout,
        memoryKind: z.enum(MEMORY_KINDS),
        text: memoryText,
        /** An earlier one that is not right any more. */
        replaces: id.nullable(),
      }),
    )
    .max(limits.noticed)
    .optional(),
  /** Of the tickets that were left out, those that "words" want back. */
  backIds: z.array(id).max(limits.leftOut).optional(),
  /** Plain rules made it up, so the person is told that it is not about their own work. */
  invented: z.boolean().optional(),
  ...answeredBy,
});

const agentAnswerReply = agentAnswer
  .refine(
    ({ version, noticed, proposals }) =>
      version >= 4 || (noticed === undefined && !proposals.some(({ kind }) => VERSION_4.includes(kind))),
    inEnglish('a version 2 or 3 answer never carries a version 4 part'),
  )
  .refine(
    ({ version, proposals }) => version >= 5 || !proposals.some(({ kind }) => kind === 'team.nickname'),
    inEnglish('an answer before version 5 never carries a version 5 part'),
  )
  .refine(
    ({ version, proposals }) => version >= 7 || !proposals.some(({ kind }) => kind === 'board.make'),
    inEnglish('an answer before version 7 never carries a version 7 part'),
  )
  .refine(
    ({ version, proposals }) => version >= 8 || !proposals.some(drawsCalendarOfDay),
    inEnglish('an answer before version 8 never carries a version 8 part'),
  );

export const agentReplyRule = z.discriminatedUnion('kind', [agentLookupReply, agentAnswerReply]);
export type AgentEngineReply = z.output<typeof agentReplyRule>;
export type AgentAnswerReply = z.output<typeof agentAnswerReply>;
