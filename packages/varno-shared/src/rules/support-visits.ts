import { z } from 'zod';
import {
  SHOWN_ITEM_KINDS,
  SUPPORT_FIXES,
  supportModes,
  VISIT_TICKET_VIEWS,
} from '../vocabulary/support-visits.ts';
import { countFromText, emailAddress, id, utcTime } from './form.ts';

/** The hours bound both the code and the visit that it opens. */
export const supportCodeRule = z.object({
  mode: z.enum(supportModes),
  hours: z.int().min(1).max(24).default(1),
});
export type SupportCodeRequest = z.output<typeof supportCodeRule>;

export const showToSupportRule = z.object({ kind: z.enum(SHOWN_ITEM_KINDS), id });
export type ShownItem = z.output<typeof showToSupportRule>;

// What follows is asked by the support staff's console.

export const customerOrganizationsQuery = z.object({ email: emailAddress });

export const startVisitRule = z.object({ organizationId: id, code: z.string().regex(/^\d{8}$/) });

export const previewFixRule = z.object({ kind: z.enum(SUPPORT_FIXES), targetId: id });
export type FixToPreview = z.output<typeof previewFixRule>;

export const carryOutFixRule = z.object({ previewId: id });

export const visitTicketsQuery = z.object({
  view: z.enum(VISIT_TICKET_VIEWS).default('open'),
  before: utcTime.optional(),
});

export const visitMessagesQuery = z.object({
  before: countFromText({ least: 1, most: Number.MAX_SAFE_INTEGER }).optional(),
});

/** Of lists whose latest come first: what was there before. */
export const visitPageQuery = z.object({ before: utcTime.optional() });
