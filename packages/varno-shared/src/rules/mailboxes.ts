/*
 * Checks and cleans what is sent to add, change, share, connect or try out a mailbox. Small rules
 * for a server, a name, a signature and the access are shared, so that adding and changing a
 * mailbox hold to the same bounds. Defaults are filled in before the refinements run, so a missing
 * list is judged like an empty one. Blank signatures and reply texts come out as null, which
 * leaves later code one form of "nothing" to handle.
 */
import { z } from 'zod';
import {
  AFTER_INTAKE,
  ASSIGNMENT_MODES,
  CONSENT_PROVIDERS,
  HISTORY_ACTIONS,
  INBOUND_WAYS,
  MAILBOX_ACCESS,
  MAILBOX_LIMITS,
  OLDER_THAN_MONTHS,
  SERVER_DELETE,
  SERVER_DELETE_DAYS,
} from '../vocabulary/mailboxes.ts';
import { inEnglish } from '../words.ts';
import { emailAddress, id, optionalText, plainEmailAddress, text, trimmedText } from './form.ts';

/**
 * The host is trimmed and then held to letters, digits, dots and hyphens, 3 to 253 of them, so
 * `my_mail.example.com` fails for its underscore. `port` and `secure` are checked apart from each
 * other: no port implies a setting.
 */
const mailServer = z.object({
  host: z
    .string()
    .trim()
    .regex(/^[A-Za-z0-9.-]{3,253}$/, inEnglish('A server name like imap.example.com')),
  port: z.int().min(1).max(65_535),
  secure: z.boolean(),
  username: trimmedText(1, 254),
  /** Absent while the saved one stays. */
  password: text(1, 500).optional(),
});
export type MailServer = z.output<typeof mailServer>;

const name = trimmedText(1, MAILBOX_LIMITS.name);
/**
 * May be absent. A text of only blanks becomes null, which removes a saved signature.
 */
const signature = optionalText(MAILBOX_LIMITS.signature);

/** Without anyone chosen, only the person who adds the mailbox sees it. */
const accessOfNewMailbox = {
  access: z.enum(MAILBOX_ACCESS).default('chosen'),
  membershipIds: z.array(id).max(50).default([]),
};

/**
 * A new mailbox with `chosen` access and an empty list is accepted here, unlike in
 * `mailboxAccessRule`. Both servers may be absent whichever `inbound` way is given.
 */
export const newMailboxRule = z.object({
  name,
  address: emailAddress,
  inbound: z.enum(INBOUND_WAYS),
  imap: mailServer.optional(),
  smtp: mailServer.optional(),
  signature,
  ...accessOfNewMailbox,
});
export type NewMailbox = z.output<typeof newMailboxRule>;

/**
 * Blanks are trimmed first, so `  ` becomes an empty text and then null. `nullable` stands outside
 * the transform and lets a null that was sent pass straight through.
 */
const automaticReplyText = trimmedText(0, MAILBOX_LIMITS.automaticReply)
  .transform((value) => value || null)
  .nullable();

/**
 * The refinement sees the cleaned text, so comparing with null also catches blanks. Only `text` is
 * needed to switch the reply on; `outOfHoursText` may stay null.
 */
const acknowledgement = z
  .object({ enabled: z.boolean(), text: automaticReplyText, outOfHoursText: automaticReplyText })
  .refine((reply) => !reply.enabled || reply.text !== null, {
    path: ['text'],
    message: inEnglish('Write the reply before switching it on.'),
  });

const housekeeping = z.object({
  afterIntake: z.enum(AFTER_INTAKE).optional(),
  serverDelete: z.enum(SERVER_DELETE).optional(),
  serverDeleteDays: z.literal(SERVER_DELETE_DAYS).optional(),
  saveSent: z.boolean().optional(),
});

/**
 * For `imap` and `smtp`, absent and null stay apart in the result: null removes the server, absent
 * says nothing about it. A server that is sent must be complete except for its password.
 */
export const mailboxChangesRule = z.object({
  name: name.optional(),
  imap: mailServer.nullish(),
  smtp: mailServer.nullish(),
  signature,
  paused: z.boolean().optional(),
  acknowledgement: acknowledgement.optional(),
  housekeeping: housekeeping.optional(),
});
export type MailboxChanges = z.output<typeof mailboxChangesRule>;

/**
 * `team` needs no list, and one that is sent along is kept. For other access an absent list
 * becomes empty and is refused.
 */
export const mailboxAccessRule = z
  .object({ access: z.enum(MAILBOX_ACCESS), membershipIds: z.array(id).max(500).default([]) })
  .refine(({ access, membershipIds }) => access === 'team' || membershipIds.length > 0, {
    path: ['membershipIds'],
    message: inEnglish('Choose at least one person.'),
  });
export type MailboxAccessChange = z.output<typeof mailboxAccessRule>;

/** Without `access`, the mailbox gets the access that was asked for. */
export const approveMailboxRule = z.object({
  access: z.enum(MAILBOX_ACCESS).optional(),
  membershipIds: z.array(id).max(50).default([]),
});

export const declineMailboxRule = z.object({ reason: trimmedText(1, MAILBOX_LIMITS.declineReason) });

export const discoverMailboxRule = z.object({ address: emailAddress });

/** Who gets the mailbox's new tickets. */
export const mailboxAssignmentRule = z
  .object({
    mode: z.enum(ASSIGNMENT_MODES),
    membershipIds: z.array(id).max(200).default([]),
    membershipId: id.nullable().default(null),
  })
  .refine(({ mode, membershipId }) => mode !== 'one' || membershipId !== null, {
    path: ['membershipId'],
    message: inEnglish('Choose who gets them.'),
  })
  .refine(({ mode, membershipIds }) => mode !== 'share_evenly' || membershipIds.length > 0, {
    path: ['membershipIds'],
    message: inEnglish('Tick at least one person.'),
  });
/**
 * Both fields are present whatever the mode: an absent list came out empty and an absent person as
 * null. Only the field that the mode uses has been required.
 */
export type MailboxAssignmentChange = z.output<typeof mailboxAssignmentRule>;

/**
 * Takes only what `OLDER_THAN_MONTHS` holds, so the caller has to state the age but cannot choose
 * another.
 */
export const makeRoomRule = z.object({ olderThanMonths: z.literal(OLDER_THAN_MONTHS) });

export const mailHistoryRule = z.object({ action: z.enum(HISTORY_ACTIONS) });

/**
 * The access defaults are filled in even when `mailboxId` names an existing mailbox, so their
 * presence does not show that the person chose them.
 */
export const startMailConnectRule = z.object({
  provider: z.enum(CONSENT_PROVIDERS),
  name: name.optional(),
  /** The mailbox to connect again. */
  mailboxId: id.optional(),
  ...accessOfNewMailbox,
  /** The desktop app gets the provider's answer through its own link scheme. */
  client: z.literal('desktop').optional(),
});

/** The provider's answer, as it came to the return address. */
export const finishMailConnectRule = z.object({
  state: text(1, 4000),
  code: text(1, 4000).optional(),
  error: text(0, 200).optional(),
  error_description: text(0, 500).optional(),
});

/** A pretend incoming e-mail, taken only in development. */
export const devEmailRule = z.object({
  fromEmail: plainEmailAddress,
  fromName: trimmedText(0, 120).optional(),
  subject: trimmedText(0, 300),
  text: text(0, 20_000),
  html: text(0, 200_000).optional(),
  pictures: z
    .array(z.object({ cid: trimmedText(1, 100), pngBase64: text(0, 200_000) }))
    .max(5)
    .optional(),
  inReplyTo: text(0, 400).optional(),
  /** As if a machine had sent it. */
  automatic: z.boolean().optional(),
});
export type DevEmail = z.output<typeof devEmailRule>;
