/** What Sibbo's work is worth to people: "Your week with Sibbo". */
import type { ActionKind } from '../rules/sibbo-actions.ts';

/** In the order in which the week lists them. */
export const RECEIPT_LINES = [
  'replies',
  'tickets',
  'emails',
  'reminders',
  'tasks',
  'notes',
  'appointments',
  'invoices',
  'quotes',
  'clients',
  'boards',
  'files',
] as const;
export type ReceiptLine = (typeof RECEIPT_LINES)[number];

/** Under which line each kind counts, and the minutes that one of them takes by hand. Null: it saves nobody time. */
export const SAVED_WORK: Readonly<Record<ActionKind, { line: ReceiptLine; minutes: number } | null>> = {
  'ticket.update': { line: 'tickets', minutes: 1 },
  'ticket.reply': { line: 'replies', minutes: 5 },
  'email.new': { line: 'emails', minutes: 6 },
  'ticket.reminder': { line: 'reminders', minutes: 1 },
  'crm.task': { line: 'tasks', minutes: 2 },
  'crm.note': { line: 'notes', minutes: 3 },
  'crm.appointment': { line: 'appointments', minutes: 6 },
  'crm.invoice': { line: 'invoices', minutes: 10 },
  'crm.quote': { line: 'quotes', minutes: 10 },
  'crm.client': { line: 'clients', minutes: 3 },
  'board.from_meeting': { line: 'boards', minutes: 15 },
  'board.make': { line: 'boards', minutes: 10 },
  'file.send': { line: 'files', minutes: 5 },
  'file.reply': { line: 'files', minutes: 5 },
  'file.to_crm': { line: 'files', minutes: 3 },
  'memory.save': null,
  'memory.sorted': null,
  'crm.client_type': null,
  'crm.contact': null,
  'team.nickname': null,
};

/** What people can say that an hour of theirs is worth, in minor units. */
export const hourlyRateChoices = [4000, 6500, 7500, 10_000] as const;
export const HOURLY_RATE = { least: 100, most: 100_000_000 } as const;
/** Of a figure of their own, in whole units. */
export const ownRateMax = 1_000_000;
