/**
 * What people look up and do in the CRM by way of Sibbo. The server asks below `CRM_API`, like for all else (`crm-exchange.ts`), but
 * always for one person, `?byUserId=`: the CRM tells and does what their role there allows, and refuses those who have none.
 *
 *     GET    rights                                              → crmRightsRule
 *     GET    clients/named           ?crmNamedQuery              → crmNamedClientsRule
 *     GET    clients/{id}/facts                                  → crmClientFactsRule
 *     POST   clients/{id}/notes      crmNoteRule                 → crmDoneRule
 *     PUT    clients/{id}/type       crmClientTypeRule           → crmDoneRule
 *     PUT    clients/{id}/contact    crmContactRule              → crmDoneRule
 *     POST   clients/{id}/memories   newClientMemoryRule         → crmDoneRule
 *     GET    memories                ?clientMemoriesQuery        → crmMemoriesRule
 *     PUT    memories/{id}           clientMemoryChangeRule      → crmDoneRule
 *     DELETE memories/{id}
 *     GET    tasks                   ?crmTaskListQuery           → crmTasksRule      everybody's
 *     GET    tasks/scoped            ?crmTaskScopeQuery          → crmTasksRule
 *     POST   tasks                   newCrmTaskRule              → crmDoneRule
 *     PUT    tasks/{id}              crmTaskChangeRule           → crmDoneRule
 *     PUT    tasks/{id}/done         crmTickRule                 → crmDoneRule
 *     POST   tasks/{id}/steps        newCrmStepRule              → crmDoneRule
 *     PUT    tasks/{id}/steps/{step} crmTickRule                 → crmDoneRule
 *     GET    money                   ?crmMoneyQuery              → crmMoneyRule
 *     POST   totals                  crmLinesRule                → crmTotalsRule     makes nothing
 *     POST   invoices                newCrmInvoiceRule           → crmDoneRule
 *     POST   quotes                  newCrmQuoteRule             → crmDoneRule
 *     POST   invoices/paid           crmFollowUpRule             → crmPaidRule       what came in since then
 *     GET    invoices/{id}                                       → crmInvoiceRule
 *     GET    invoices/{id}/file                                  → the PDF
 *     POST   invoices/{id}/reminders crmReminderRule             → crmDoneRule       the client was reminded by e-mail
 *     DELETE done/{key}                                          takes back what was done under this `idempotency-key`
 *
 * What somebody has changed there since is not taken back, and what was taken back is not done any more when it comes late.
 */
import { z } from 'zod';
import { CLIENT_TYPES, MEMORY_KINDS } from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { countFromText, day, emailAddress, id, time, trimmedText, utcTime, webUrl } from './form.ts';
import { invoiceLines } from './sibbo-actions.ts';
import { clientKind } from './sibbo-lookups.ts';
import { clientMemoryText } from './sibbo-memories.ts';

export const crmForPersonQuery = z.object({ byUserId: id });

/** `member`: they are there at all. `money`: they see amounts. */
export const crmRightsRule = z.object({ member: z.boolean(), money: z.boolean() });
export type CrmRights = z.output<typeof crmRightsRule>;

const count = z.int().min(0);
const minor = z.int();
const currency = z.string().regex(/^[A-Z]{3}$/);
const named = z.object({ id, name: z.string() });

/** What was done: its page there, and for invoices and quotes the number and whether it went to the client. */
export const crmDoneRule = z.object({
  id,
  url: webUrl(500).nullable(),
  number: z.string().nullish(),
  emailed: z.boolean().optional(),
});
export type CrmDone = z.output<typeof crmDoneRule>;

export const crmNamedQuery = z.object({ words: trimmedText(1, 120) });

/** `close`: the name is only like the words. */
export const crmNamedClientsRule = z.object({
  data: z.array(named.extend({ emails: z.array(z.string()), match: z.enum(['exact', 'close']) })),
});
export type CrmNamedClient = z.output<typeof crmNamedClientsRule>['data'][number];

/** Something that Sibbo remembers about a client. `status`: of an issue; null for what is simply so. */
const memory = z.object({
  id,
  client: named,
  kind: z.enum(MEMORY_KINDS),
  text: z.string(),
  on: day,
  source: z.enum(['noticed', 'remembered']),
  status: z.enum(['open', 'sorted']).nullable(),
  pinned: z.boolean(),
  can: z.object({ edit: z.boolean(), delete: z.boolean() }),
});
export type CrmMemory = z.output<typeof memory>;
export const crmMemoriesRule = z.object({ data: z.array(memory), nextCursor: z.string().nullable() });

export const newClientMemoryRule = z.object({
  kind: z.enum(MEMORY_KINDS),
  text: clientMemoryText,
  source: z.enum(['noticed', 'remembered']),
  /** An earlier one that is not right any more. */
  replaces: id.nullable().default(null),
});
export type NewClientMemory = z.input<typeof newClientMemoryRule>;

export const crmClientFactsRule = named.extend({
  url: webUrl(500),
  emails: z.array(z.string()),
  phone: z.string().nullable(),
  kind: clientKind,
  status: z.enum(['prospect', 'active', 'inactive']),
  since: day,
  lastContactDays: count.nullable(),
  openTasks: count,
  lookedAfterBy: z.string().nullable(),
  nextAppointment: z.object({ title: z.string(), at: utcTime }).nullable(),
  /** The newest first. */
  notes: z.array(z.object({ on: day, text: z.string() })),
  type: z.enum(CLIENT_TYPES).nullable(),
  /** Pinned ones first, then those that are open. */
  memories: z.array(memory),
});
export type CrmClientFacts = z.output<typeof crmClientFactsRule>;

export const crmNoteRule = z.object({ body: trimmedText(1, 4000) });

export const crmClientTypeRule = z.object({ type: z.enum(CLIENT_TYPES).nullable() });

export const crmContactRule = z
  .object({ phone: trimmedText(3, 40).nullable().optional(), email: emailAddress.nullable().optional() })
  .refine(
    ({ phone, email }) => phone !== undefined || email !== undefined,
    inEnglish('Send a phone or an email.'),
  );

export const crmTaskListQuery = z.object({ limit: countFromText({ least: 1, most: 500, byDefault: 500 }) });

export const crmTaskScopeQuery = z
  .object({ scope: z.enum(['mine_open', 'mine_today', 'client']), client: id.optional() })
  .refine(({ scope, client }) => scope !== 'client' || client !== undefined, {
    path: ['client'],
    message: inEnglish('Choose a client.'),
  });

export const crmTasksRule = z.object({
  data: z.array(
    z.object({
      id,
      title: z.string(),
      notes: z.string().nullable(),
      dueOn: day.nullable(),
      done: z.boolean(),
      client: named.nullable(),
      /** The person's id, which is the same in all apps. */
      assignee: id.nullable(),
      steps: z.array(z.object({ id, text: z.string(), done: z.boolean() })),
      url: webUrl(500),
    }),
  ),
});
export type CrmTask = z.output<typeof crmTasksRule>['data'][number];

const taskTitle = trimmedText(1, 200);
const stepText = trimmedText(1, 200);
const notes = trimmedText(0, 2000).nullable().default(null);

export const newCrmTaskRule = z.object({
  title: taskTitle,
  notes,
  dueOn: day.nullable().default(null),
  clientId: id.nullable().default(null),
  assignee: id.nullable().default(null),
  steps: z.array(stepText).max(10).default([]),
});
export type NewCrmTask = z.input<typeof newCrmTaskRule>;

export const crmTaskChangeRule = z
  .object({ title: taskTitle.optional(), assignee: id.nullable().optional() })
  .refine((change) => Object.keys(change).length > 0, inEnglish('Change at least one thing.'));

export const newCrmStepRule = z.object({ text: stepText });
/** Of a task, or of one of its steps. */
export const crmTickRule = z.object({ done: z.boolean() });

export const crmMoneyQuery = z.object({ client: id.optional() });

/** In one currency. Whatever is in another one is not in here. */
export const crmMoneyRule = z.object({
  currency,
  outstandingMinor: minor,
  overdueMinor: minor,
  /** All clients who are late, also those whose invoices are not listed. */
  overdueCount: count,
  /** Overdue ones, the oldest first. */
  invoices: z.array(
    z.object({
      id,
      number: z.string(),
      client: named,
      totalMinor: minor,
      owingMinor: minor,
      dueOn: day,
      daysLate: count,
      /** How often the client was reminded. */
      reminders: count,
    }),
  ),
});
export type CrmMoney = z.output<typeof crmMoneyRule>;

export const crmLinesRule = z.object({ clientId: id, lines: invoiceLines(-1_000_000_000) });

export const crmTotalsRule = z.object({
  currency,
  subtotalMinor: minor,
  taxes: z.array(z.object({ label: z.string(), amountMinor: minor })),
  totalMinor: minor,
});
export type CrmTotals = z.output<typeof crmTotalsRule>;

export const newCrmInvoiceRule = z.object({
  clientId: id,
  lines: invoiceLines(-1_000_000_000),
  dueDays: z.int().min(0).max(365).nullable().default(null),
  notes,
  /** By e-mail to the client, with the message. Otherwise it is a draft. */
  send: z.boolean().default(false),
  message: trimmedText(0, 5000).nullable().default(null),
});
export type NewCrmInvoice = z.input<typeof newCrmInvoiceRule>;

export const newCrmQuoteRule = z.object({
  clientId: id,
  lines: invoiceLines(0),
  validDays: z.int().min(1).max(365).nullable().default(null),
  notes,
});
export type NewCrmQuote = z.input<typeof newCrmQuoteRule>;

export const crmFollowUpRule = z.object({
  invoices: z
    .array(z.object({ id, since: time }))
    .min(1)
    .max(200),
});
export type CrmFollowUp = z.output<typeof crmFollowUpRule>['invoices'];
export const crmPaidRule = z.object({ amountMinor: minor, currency });

export const crmInvoiceRule = z.object({
  id,
  number: z.string(),
  client: named,
  owingMinor: minor,
  currency,
  file: z.object({ fileName: z.string() }),
});
export type CrmInvoice = z.output<typeof crmInvoiceRule>;

export const crmReminderRule = z.object({ at: utcTime });
