/**
 * Meetings as they are told to pages and kept from one version of the app to the next. What a newer or older part of the system
 * says otherwise is read as far as it can be.
 */
import { z } from 'zod';
import {
  LIVE_NOTE_LABELS,
  MEETING_LIMITS as limits,
  MEETING_ENDS,
  MEETING_SOURCES,
  MEETING_STATES,
  MEETING_VIAS,
  MOMENT_KINDS,
  PIECE_COMMANDS,
  PROCESSING_REASONS,
  SUMMARY_STATES,
} from '../vocabulary/meetings.ts';
import { id, text, trimmedText } from './form.ts';
import { calendarDay } from './sibbo-talk.ts';

/** A time, as the server writes it. */
const instant = text(10, 40);
const whole = z.int().min(0);
const mayLack = <Value extends z.ZodType>(value: Value) => value.nullable().default(null);
const readable = <Value extends z.ZodType>(value: Value) => mayLack(value).catch(null as never);
const via = z.enum(MEETING_VIAS);
const minutesWarning = z.enum(['80', '100']).nullable().catch(null);
const engine = z.object({ name: text(0, 120), sample: z.boolean() });

export const meetingPauseRule = z.object({
  from: instant,
  /** Null while it lasts. */
  to: instant.nullable(),
  pausedBy: id,
  pausedVia: via,
  resumedBy: id.nullable(),
  resumedVia: via.nullable(),
  /** Its device stopped, and nobody had pressed anything. */
  byItself: z.boolean().default(false),
});
export type MeetingPause = z.output<typeof meetingPauseRule>;

const processingRule = z.object({
  pending: whole,
  retrying: whole,
  /** Held back while the organization's limit for the AI engine is reached. */
  waiting: z
    .array(
      z.object({
        kind: text(0, 40),
        reason: z.literal('halvo_qimo_spending_limit'),
        nextTryAt: instant,
      }),
    )
    .max(50),
  /** Given up after several tries. */
  failed: z
    .array(
      z.object({
        kind: text(0, 40),
        audioSeq: z.int().nullable(),
        attempts: whole,
        error: text(0, 200),
        reason: z.enum(PROCESSING_REASONS).nullable(),
        failedAt: instant,
      }),
    )
    .max(200),
});

export const sibboMeetingRule = z.object({
  id,
  source: z.enum(MEETING_SOURCES),
  state: z.enum(MEETING_STATES),
  host: id,
  /** What was recorded counts from `announcedAt`. */
  announcement: z.object({ text: text(0, 200), announcedAt: instant.nullable() }),
  acceptingAudio: z.boolean(),
  createdAt: instant,
  endedAt: instant.nullable(),
  pauses: z.array(meetingPauseRule).max(limits.pauses),
  /** Of them count against the month's minutes. */
  billableSeconds: whole,
  /** Null until they are counted. */
  billedMinutes: whole.nullable(),
  summaryStatus: z.enum(SUMMARY_STATES),
  timeZone: text(0, 64).nullable().optional(),
  endedBy: mayLack(z.enum(MEETING_ENDS)),
  /** It is about to end by itself. */
  autoEnd: mayLack(
    z.object({ at: instant, reason: z.enum(['silence', 'max_length']), warning: z.boolean() }),
  ),
  audioDeletedAt: mayLack(instant),
  transcriptDeletedAt: mayLack(instant),
  processing: processingRule.default({ pending: 0, retrying: 0, waiting: [], failed: [] }),
  /** How the month's minutes stood when it began. `allowance`: `sample` where nobody is charged for them. */
  startCheck: readable(
    z.object({
      reason: text(0, 60),
      warning: minutesWarning,
      leftMinutes: whole,
      allowance: text(0, 40).optional(),
    }),
  ),
  minutesRecord: readable(z.enum(['none', 'local', 'pending', 'recorded', 'refused'])),
});
export type SibboMeeting = z.output<typeof sibboMeetingRule>;

/** What became of one piece of sound. */
export const audioPieceReceiptRule = z.object({
  status: z.enum(['stored', 'dropped_paused', 'duplicate']),
  seq: whole,
  command: z.enum(PIECE_COMMANDS).optional(),
});
export type AudioPieceReceipt = z.output<typeof audioPieceReceiptRule>;

export const liveNoteRule = z.object({
  n: z.int().min(1),
  label: z.enum(LIVE_NOTE_LABELS).catch('note'),
  text: text(0, 2000),
  /** The piece of sound that it came from. */
  seq: whole.nullable(),
  at: instant,
});
export type LiveNote = z.output<typeof liveNoteRule>;

export const liveNotesRule = z.object({
  id,
  kind: z.enum(['live', 'final']),
  /** The last piece that they know. */
  upToSeq: z.int(),
  points: z.array(text(0, 2000)).max(10_000),
  engine,
  createdAt: instant,
  items: z.array(liveNoteRule).max(500).default([]),
});
export type LiveNotes = z.output<typeof liveNotesRule>;
export const addedNoteRule = z.object({ note: liveNoteRule });

const speaker = { label: text(0, 80), person: id.nullable() };

export const transcriptSegmentsRule = z.object({
  segments: z
    .array(
      z.object({
        seq: whole,
        text: text(0, limits.line),
        speaker: z.object({ ...speaker, identity: text(0, 120).nullable().optional() }),
        receivedAt: instant,
        sample: z.boolean(),
        startMs: mayLack(z.int()),
        endMs: mayLack(z.int()),
      }),
    )
    .max(limits.lines),
  gaps: z.array(meetingPauseRule).max(limits.pauses).default([]),
});
export type TranscriptSegments = z.output<typeof transcriptSegmentsRule>;

export const meetingSearchHitRule = z.object({
  meetingId: id,
  source: z.enum(MEETING_SOURCES),
  startedAt: instant,
  part: z.enum(['summary', 'note', 'line']),
  seq: whole.nullable(),
  at: instant.nullable(),
  speaker: z.object(speaker).nullable(),
  text: text(0, 600),
});
export const meetingSearchRule = z.array(meetingSearchHitRule).max(10);
export type MeetingSearchHit = z.output<typeof meetingSearchHitRule>;

export const callPresenceRule = z.object({
  state: z.enum(['none', 'joining', 'joined', 'paused', 'left', 'failed']),
});

export const callSpeakersRule = z.object({
  hostIdentity: text(1, 120),
  people: z.array(z.object({ identity: text(1, 120), person: id })).max(200),
  nextAudioSeq: whole,
});
export type CallSpeakers = z.output<typeof callSpeakersRule>;

export const clientMentionRule = z.object({
  /** Null where the name is no client's. */
  clientId: trimmedText(1, 80).nullable(),
  name: trimmedText(1, limits.clientName),
  /** As it was heard, where that differs. */
  heard: trimmedText(0, limits.clientName).nullable(),
  seq: whole.nullable(),
});
export type ClientMention = z.output<typeof clientMentionRule>;

export const numberCheckRule = z.object({
  said: text(0, 200),
  working: text(0, 300),
  answer: text(0, 120),
  ok: z.boolean(),
  seq: whole.nullable(),
});
export type NumberCheck = z.output<typeof numberCheckRule>;

export const meetingPromiseRule = z.object({
  owner: text(0, limits.owner).nullable(),
  text: text(0, 300),
  due: calendarDay.nullable(),
  seq: whole.nullable(),
});
export type MeetingPromise = z.output<typeof meetingPromiseRule>;

const items = z.array(text(0, limits.item)).max(limits.items);

export const meetingSummaryRule = z.object({
  id,
  meetingId: id,
  status: z.enum(['draft', 'approved']),
  body: z.object({
    overview: text(0, limits.overview),
    decisions: items,
    nextSteps: z
      .array(z.object({ owner: text(0, limits.owner).nullable(), text: text(0, limits.item) }))
      .max(limits.items),
    openQuestions: items,
  }),
  /** `sample`: it is never approved or posted. */
  engine,
  editedByHost: z.boolean(),
  /** Rises with each change, so that nobody approves what they have not read. */
  revision: whole.default(0),
  approvedAt: instant.nullable(),
  postable: z.boolean(),
  createdAt: instant,
  numbers: z.array(numberCheckRule).max(limits.numbers).default([]),
  promises: z.array(meetingPromiseRule).max(limits.promises).default([]),
  clients: z.array(clientMentionRule).max(limits.clients).default([]),
});
export type MeetingSummary = z.output<typeof meetingSummaryRule>;
export type SummaryBody = MeetingSummary['body'];

/** Names and words that whoever writes a meeting down should know. */
export const meetingVocabularyRule = z.object({
  words: z.array(trimmedText(1, 60)).max(600),
  soundsLike: z.array(z.object({ heard: trimmedText(1, 60), write: trimmedText(1, 60) })).max(200),
  names: z
    .array(
      z.object({
        id: trimmedText(1, 80).nullable(),
        name: trimmedText(1, 120),
        kind: z.enum(['client', 'teammate']),
      }),
    )
    .max(600),
});
export type MeetingVocabulary = z.output<typeof meetingVocabularyRule>;

/** Whether a new meeting may begin this month. */
export const minutesCheckRule = z.object({
  allowed: z.boolean(),
  reason: z.enum(['within_allowance', 'warn_80', 'over_cap']),
  bucket: z.enum(['meeting', 'phone']),
  usedMinutes: whole,
  includedMinutes: whole,
  leftMinutes: whole.optional(),
  warning: minutesWarning.optional(),
});
export type MinutesCheck = z.output<typeof minutesCheckRule>;

export const transcriptViewRule = z.object({
  meeting: z.object({
    id,
    startedAt: instant,
    endedAt: instant.nullable(),
    timeZone: text(0, 64).nullable(),
  }),
  deletedAt: instant.nullable(),
  sample: z.boolean(),
  /** In the order in which they were said. */
  lines: z
    .array(
      z.object({
        seq: whole,
        who: z.object({ label: text(0, 80), name: text(0, 120).nullable(), me: z.boolean() }),
        text: text(0, limits.line),
        at: instant,
      }),
    )
    .max(limits.lines),
  /** `afterSeq`: the line before it; null before the first. `isLost`: nobody wanted it, and words may be missing. */
  gaps: z
    .array(
      z.object({
        from: instant,
        to: instant.nullable(),
        afterSeq: whole.nullable(),
        isLost: z.boolean().optional(),
      }),
    )
    .max(limits.pauses),
  /** `index`: the place of the summary's point in its list. */
  moments: z.array(z.object({ kind: z.enum(MOMENT_KINDS), index: whole, seq: whole })).max(limits.moments),
});
export type TranscriptView = z.output<typeof transcriptViewRule>;

export const meetingPushRule = z.object({
  version: z.literal(1),
  kind: z.enum(['summary_ready', 'meeting_ended', 'minutes_warning', 'live_notes']),
  meetingId: id,
  org: id,
  person: id,
});
export type MeetingPush = z.output<typeof meetingPushRule>;
