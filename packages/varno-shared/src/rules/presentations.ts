/** Presentations that people follow live: their state, what changes it, and the requests of presenters and followers. */
import { z } from 'zod';
import {
  guestIdentityPattern,
  MOST_INVITED,
  MOST_LISTENERS,
  MOST_SLIDE_MARKS,
  MOST_SLIDES,
  memberIdentityPattern,
} from '../vocabulary/presentations.ts';
import { inEnglish } from '../words.ts';
import { id, optionalAttempt, trimmedText } from './form.ts';
import { slideMarkRule } from './marks.ts';

const slide = z
  .int()
  .min(0)
  .max(MOST_SLIDES - 1);
const edge = z.number().min(0).max(100_000);

/** The part of a slide that shows, `z` times as large. */
const zoomViewRule = z.object({ x: edge, y: edge, z: z.number().min(1).max(6) });

/** What everybody sees of a presentation. */
export const presentationStateRule = z.object({
  slide,
  /** The audience sees nothing but black. */
  black: z.boolean(),
  /** By the slides' numbers, from 0. Later ones lie on top. */
  marks: z.record(z.string().regex(/^\d{1,4}$/), z.array(slideMarkRule).max(MOST_SLIDE_MARKS)),
  /** Present while the slide is zoomed. */
  view: zoomViewRule.optional(),
  /** Whoever follows may download the slides with what was drawn on them. */
  copyAllowed: z.boolean().optional(),
  /** Everyone in the room may speak. */
  openMic: z.boolean().optional(),
});
export type PresentationState = z.output<typeof presentationStateRule>;

/** POST /presentations. `pages`: of the file's PDF. */
export const newPresentationRule = z.object({ fileId: id, pages: z.int().min(1).max(MOST_SLIDES) });

const invited = z.array(id).max(MOST_INVITED).default([]);

/** POST /presentations/:id/invite */
export const presentationInviteRule = z
  .object({
    conversationIds: invited,
    membershipIds: invited,
    ...optionalAttempt,
  })
  .refine(({ conversationIds, membershipIds }) => conversationIds.length + membershipIds.length > 0, {
    path: ['conversationIds'],
    message: inEnglish('Choose a channel or someone to invite.'),
  });
export type PresentationInvite = z.output<typeof presentationInviteRule>;

/** POST /presentations/:id/nudge */
export const presentationNudgeRule = z.object({ membershipId: id });

/** POST /presentations/:id/open-mic */
export const openMicRule = z.object({ on: z.boolean() });

/** POST /presentations/:id/speakers */
export const presentationSpeakerRule = z.object({
  identity: z.union([z.string().regex(guestIdentityPattern), z.string().regex(memberIdentityPattern)]),
  allow: z.boolean(),
});

/** POST /presentations/:id/heartbeat. `listeners`: how many are in the room. */
export const presentationHeartbeatRule = z.object({ listeners: z.int().min(0).max(MOST_LISTENERS) });

/** POST /api/p/:key/join */
export const joinPresentationRule = z.object({ name: trimmedText(1, 40) });
