/** What a page of the CRM says to the app in its frame. */
import { z } from 'zod';
import { CRM_CARD_KINDS } from '../vocabulary/crm.ts';
import { crmCardSchema, shareTokenSchema } from './crm.ts';
import { id, text } from './form.ts';

const email = text(1, 320).regex(/^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/);
/**
 * The `\d` in the middle demands at least one digit among the signs.
 */
const phone = text(1, 40).regex(/^[0-9+()\-.\s]*\d[0-9+()\-.\s]*$/);

/** Of the kinds that a page may share, with the file of a document. */
const sharedCard = crmCardSchema.extend({
  kind: z.enum(CRM_CARD_KINDS),
  file: z.object({ fileName: z.string(), size: z.number(), kind: z.string() }).nullable(),
});
const requestId = text(1, 64);
const { token } = shareTokenSchema.shape;

/**
 * `Type` keeps the literal name, which lets `CrmHostMessageOf` pick a message by it.
 */
const says = <Type extends string, Members extends z.ZodRawShape>(type: Type, members: Members) =>
  z.object({ v: z.literal(1), type: z.literal(type), ...members });

/**
 * Too long a subject is cut, not refused. It may be left out, but null fails.
 */
const newTicket = {
  subject: z
    .string()
    .transform((subject) => subject.slice(0, 300))
    .optional(),
};

/**
 * `crm:new-ticket` stands here twice: with both client members, or with neither. The
 * `z.undefined()` members matter: without them a lone `clientName` would be stripped, and the
 * message would pass as a ticket without a client.
 */
const crmHostMessageRule = z.union([
  says('crm:hello', { theme: text(1, 40), mode: z.enum(['phone', 'desktop']) }),
  says('crm:open-client', { clientId: id }),
  says('crm:new-ticket', { ...newTicket, clientId: id, clientName: text(1, 300) }),
  says('crm:new-ticket', {
    ...newTicket,
    clientId: z.undefined().optional(),
    clientName: z.undefined().optional(),
  }),
  says('crm:share', { requestId: requestId.nullable(), token, card: sharedCard }),
  says('crm:share-refused', { requestId, reason: z.enum(['forbidden', 'not_found', 'error']) }),
  says('crm:open-notification', { id: text(1, 64), conversationId: id.nullable(), ticketId: id.nullable() }),
  says('crm:discuss', { token, card: sharedCard }),
  says('crm:compose-email', { emailId: id }),
  says('crm:new-email', {
    to: email,
    clientId: id.nullable().default(null),
    clientName: text(1, 200).nullable().default(null),
  }),
  says('crm:contact', { kind: z.enum(['call', 'text']), tel: phone, label: text(1, 200) }),
]);
/**
 * The shape after parsing: in `crm:new-email` the client members are null where they were left
 * out, never undefined.
 */
export type CrmHostMessage = z.output<typeof crmHostMessageRule>;
/**
 * For `crm:new-ticket` this is a union of its two forms.
 */
export type CrmHostMessageOf<Type extends CrmHostMessage['type']> = Extract<CrmHostMessage, { type: Type }>;

/** A clean copy; nothing when any part of it is off. */
export const parseCrmMessage = (message: unknown): CrmHostMessage | undefined =>
  crmHostMessageRule.safeParse(message).data;
