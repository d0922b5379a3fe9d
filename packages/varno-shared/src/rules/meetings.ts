/** What pages ask of meetings. */
import { z } from 'zod';
import { listenSettings } from '../vocabulary/listening.ts';
import { MEETING_LIMITS as limits } from '../vocabulary/meetings.ts';
import { inEnglish } from '../words.ts';
import { clientKey, id, text, trimmedText } from './form.ts';
import { clientMentionRule } from './meeting-records.ts';
import { placeKind } from './sibbo-talk.ts';

/** The conversation in which a summary is posted. */
const summaryPlace = z.object({ kind: placeKind, id });

export const meetingStartRule = z.object({
  place: summaryPlace.nullable().default(null),
  clientKey,
});
export type MeetingStartRequest = z.input<typeof meetingStartRule>;

export const placeChangeRule = z.object({ place: summaryPlace.nullable() });
export const placeChoiceRule = z.object({ place: summaryPlace.nullable().default(null) });

/** Sound may wait on a device for weeks. */
const secondsAgo = z.coerce.number().min(0).max(10_000_000);

/**
 * When somebody pressed a button: so many seconds ago. What they pressed may reach the server much later, and by then the
 * device and the server may each have another idea of the time.
 */
export const pressedRule = z
  .object({
    ago: secondsAgo.default(0),
    device: text(8, 64).optional(),
    /** Nobody pressed it: the device stopped recording by itself. */
    byItself: z.boolean().optional(),
  })
  .default({ ago: 0 });
export type Pressed = z.output<typeof pressedRule>;

/**
 * The body is the sound. `x-audio-ago`: how many seconds ago it ended; a phone that recorded while its page was gone does not know.
 * `x-audio-going-on`: the device records the meeting at this moment. `x-audio-device`: which one; each has numbers of its own.
 */
export const audioPieceHeaders = z.looseObject({
  'content-type': text(1, 100),
  'x-audio-seq': z.coerce.number().int().min(0).max(10_000_000),
  'x-audio-seconds': z.coerce.number().min(0).max(3600),
  'x-audio-ago': secondsAgo.optional(),
  'x-audio-going-on': z.literal('1').optional(),
  'x-audio-device': text(8, 64).optional(),
});
export type AudioPieceHeaders = z.output<typeof audioPieceHeaders>;

export const uploadFailureRule = z.object({
  reason: z.enum(['read_failed', 'network', 'server']),
  status: z.int().min(0).max(599).optional(),
  error: z
    .string()
    .regex(/^[A-Za-z]{1,40}$/)
    .optional(),
  platform: z.enum(['ios', 'android', 'web']).optional(),
  waiting: z.int().min(0).max(100_000).optional(),
});
export type UploadFailureReport = z.output<typeof uploadFailureRule>;

/** Of the summary that the person has before them. Without one, the latest is meant. */
const revision = z.int().min(0).optional();

const items = z.array(trimmedText(1, limits.item)).max(limits.items);

export const summaryEditRule = z.object({
  overview: trimmedText(0, limits.overview),
  decisions: items,
  nextSteps: z
    .array(z.object({ owner: trimmedText(0, limits.owner).nullable(), text: trimmedText(1, limits.item) }))
    .max(limits.items),
  openQuestions: items,
  clients: z.array(clientMentionRule).max(limits.clients).optional(),
  revision,
});
export type SummaryEdit = z.output<typeof summaryEditRule>;

export const summaryApprovalRule = z.object({ revision }).default({});
export type SummaryApproval = z.output<typeof summaryApprovalRule>;

export const speakerNamingRule = z.object({
  label: z
    .string()
    .trim()
    .regex(/^speaker\s+\d{1,3}$/i),
  membershipId: id,
});
export type SpeakerNaming = z.output<typeof speakerNamingRule>;

export const promisesQuery = z.object({
  who: z.enum(['me', 'anyone']).default('me'),
  state: z.enum(['open', 'all']).default('open'),
});

export const promiseChangeRule = z
  .object({
    kept: z.boolean().optional(),
    dropped: z.boolean().optional(),
    ticketId: id.nullable().optional(),
  })
  .refine(
    (change) => Object.values(change).some((value) => value !== undefined),
    inEnglish('nothing to change'),
  );
export type PromiseChange = z.output<typeof promiseChangeRule>;

/** Without a body, the device that asks cannot listen. */
export const addSibboRule = z
  .object({
    canListen: z.boolean().default(false),
    device: z.enum(['computer', 'android', 'iphone', 'phone_browser']).optional(),
  })
  .default({ canListen: false });
export type AddSibboRequest = z.output<typeof addSibboRule>;

const listenSession = text(16, 64);
export const listenSessionRule = z.object({ session: listenSession });

/** `quiet`: it has stopped listening, because it was told to; `over`: for good. */
export const listenBeatRule = z.object({
  session: listenSession,
  quiet: z.boolean().default(false),
  over: z.boolean().default(false),
});

/** `session`: of the device on which it was pressed, where that is the one that listens. It has stopped already. */
export const pauseSibboRule = z
  .object({ ago: secondsAgo.default(0), session: listenSession.optional() })
  .default({ ago: 0 });

/** `session`: of the device on which it was pressed, where that is the one that listens. Everybody has heard it again. */
export const resumeSibboRule = z.object({ session: listenSession.optional() }).default({});

export const markSibboRule = z.object({ clientKey: clientKey.optional() }).default({});

/**
 * The body is what one person has said. `x-audio-at`: how many seconds after its session began. By that all that is said there
 * keeps its order, however long each piece is on its way.
 */
export const heardPieceHeaders = z.looseObject({
  'content-type': text(1, 100),
  'x-audio-seq': z.coerce.number().int().min(0).max(Number.MAX_SAFE_INTEGER),
  'x-audio-seconds': z.coerce.number().min(0).max(60),
  'x-audio-at': z.coerce.number().min(0).max(1_000_000),
  [listenSettings.sessionHeader]: listenSession,
  [listenSettings.speakerHeader]: text(1, 120),
  /** As the room calls them, for people whom the server does not know. */
  'x-speaker-name': text(0, 3000).default(''),
});
export type HeardPieceHeaders = z.output<typeof heardPieceHeaders>;

export const conversationChoiceRule = z.object({ conversationId: id.nullable().default(null) });
export const meetingIdsRule = z.object({ ids: z.array(id).min(1).max(50) });

/** How long an organization keeps its meetings. Null: for good. */
export const retentionRule = z.object({
  audioDays: z.int().min(1).max(3650),
  transcriptDays: z.int().min(1).max(3650).nullable(),
});
export const retentionSettingsRule = z.object({
  audioDays: z.int(),
  transcriptDays: z.int().nullable(),
  updatedAt: text(10, 40).nullable(),
  updatedBy: id.nullable(),
});
export type RetentionSettings = z.output<typeof retentionSettingsRule>;
