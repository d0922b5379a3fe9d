/**
 * What the maker's other apps and this server send each other. Customers report problems there, and the reports become tickets
 * here. Each app asks, with `x-halvo-signature` made from its secret and the same `x-halvo-delivery` on every try:
 *
 *     POST /api/products/v1/{product}/reports                problemReportRule       → { id }
 *     POST /api/products/v1/{product}/reports/{id}/messages  problemReportReplyRule  what the customer writes next
 *
 * The team's answers go to the app's own address, signed in the same way, as `problemReportAnswerRule` has it.
 */
import { z } from 'zod';
import { reportAreas, reportKinds } from '../vocabulary/products.ts';
import { inEnglish } from '../words.ts';
import { emailAddress, id, text, utcTime } from './form.ts';

const words = text(1, 8000).refine((said) => said.trim() !== '', inEnglish('Say something.'));
/** By which the app knows its customer, and nobody else does. */
const customerRef = z.string().regex(/^[0-9a-f]{64}$/);
const detail = text(1, 64);

export const problemReportRule = z.object({
  kind: z.enum(reportKinds),
  area: z.enum(reportAreas),
  message: words,
  subject: text(1, 200).optional(),
  customer_ref: customerRef,
  customer_display: text(1, 80).optional(),
  contact_email: emailAddress.optional(),
  contact_email_verified: z.boolean().optional(),
  app: z.object({
    platform: detail,
    version: detail,
    build: detail,
    os_version: detail,
    locale: detail,
    device_model: detail.optional(),
  }),
  screen: text(1, 200).optional(),
});
export type ProblemReport = z.output<typeof problemReportRule>;

export const problemReportReplyRule = z.object({ customer_ref: customerRef, body: words });
export type ProblemReportReply = z.output<typeof problemReportReplyRule>;

export const problemReportAnswerRule = z.object({
  version: z.literal(1),
  report_id: id,
  customer_ref: customerRef,
  message_id: id,
  /** The first name of whoever wrote it. */
  from: text(0, 80),
  body: z.string(),
  at: utcTime,
});
export type ProblemReportAnswer = z.output<typeof problemReportAnswerRule>;
