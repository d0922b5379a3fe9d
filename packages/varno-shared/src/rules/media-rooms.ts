/*
 * Checks batches of 1 to 100 WebRTC signals for one numbered receiver, `to`.
 */
import { z } from 'zod';
import { text } from './form.ts';

const attempt = z.int().min(0).max(1_000_000);

/**
 * Only `attempt` is required; a signal may carry a description, a candidate, both or neither.
 */
const roomSignalRule = z.object({
  attempt,
  description: z.object({ type: z.enum(['offer', 'answer']), sdp: text(1, 100_000) }).optional(),
  candidate: z
    .object({
      candidate: text(0, 2000),
      sdpMid: text(0, 100).nullable(),
      sdpMLineIndex: z.int().min(0).max(100).nullable(),
    })
    .optional(),
  again: z.literal(true).optional(),
});

/** POST …/:key/signals of a call or a presentation */
export const roomSignalsRule = z.object({
  to: z.int(),
  signals: z.array(roomSignalRule).min(1).max(100),
});
