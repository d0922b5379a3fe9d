import { z } from 'zod';
import { CALL_DEVICE_KEY, CALL_PLATFORMS, MOST_IN_CALL, SOUND_OUTPUTS } from '../vocabulary/calls.ts';
import { id } from './form.ts';

export const newCallRule = z.object({
  conversationId: id,
  /** The phone itself carries the call's sound. */
  nativeAudio: z.boolean().optional(),
  /** The members to ring; without a list it rings for everyone. */
  ring: z
    .array(id)
    .max(MOST_IN_CALL - 1)
    .optional(),
});

/** GET /calls and GET /calls/ringable */
export const callOfConversationRule = z.object({ conversationId: id });

const deviceKey = z.string().regex(CALL_DEVICE_KEY).optional();

/** Pages may join and leave without a body. `deviceKey`: the page is in the call already, and only connects anew. */
export const joinCallRule = z.object({ nativeAudio: z.boolean().optional(), deviceKey }).default({});
export type JoinCall = z.output<typeof joinCallRule>;

export const callHeartbeatRule = z.object({ camera: z.boolean().optional(), deviceKey });
/** `isClosing`: the page is closed, or loaded anew. */
export const callBeatByKeyRule = callHeartbeatRule.extend({ isClosing: z.boolean().optional() });

/** `hangUp`: the person ended the call, which was not lost or taken over. */
const leaving = z.object({ hangUp: z.boolean().optional() });
export const leaveCallRule = leaving.default({});
export const leaveCallByKeyRule = leaving.extend({ deviceKey });

export const holdCallRule = z.object({ on: z.boolean() });
export const holdCallByKeyRule = holdCallRule.extend({ deviceKey });

/** The call that is merged into this one. */
export const mergeCallRule = z.object({ from: id });

export const ringPeopleRule = z.object({ membershipIds: z.array(id).min(1).max(MOST_IN_CALL) });

/** Whether people hear each other, as a device finds it. */
export const callSoundRule = z.object({
  result: z.enum(['ok', 'problem']),
  sent: z.boolean(),
  heard: z.boolean(),
  /** Repairs tried so far. */
  attempt: z.int().min(0).max(9),
  /** Whether the phone or the page carries the sound. */
  carrier: z.enum(['app', 'page']),
  platform: z.enum(CALL_PLATFORMS),
  micOn: z.boolean(),
  others: z.int().min(0).max(100),
  output: z.enum(SOUND_OUTPUTS).optional(),
  /** How the phone holds its sound session. */
  session: z.enum(['callkit', 'own', 'none']).optional(),
});

export const callVideoRule = z.object({
  platform: z.enum(CALL_PLATFORMS),
  video: z.string().regex(/^[a-z0-9 |.,:?-]{1,240}$/),
});

/** Starts, changes or, with the kind null, stops presenting. */
export const presentInCallRule = z.object({
  kind: z.enum(['screen', 'file', 'board']).nullable(),
  fileId: id.optional(),
  boardId: id.optional(),
  page: z.int().min(0).max(5000).optional(),
  pages: z.int().min(1).max(5000).optional(),
  /** It is presented already, and only another page shows. */
  turns: z.boolean().optional(),
});
export type PresentInCall = z.output<typeof presentInCallRule>;

/** GET /calls/{id}/file */
export const presentedFileQuery = z.object({ file: id });
