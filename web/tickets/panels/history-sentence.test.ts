/*
 * Checks the history sentences against a table. Each row gives a kind, its detail, the fields that
 * say who did it, and the exact sentence expected. Several rows hold values outside the known
 * ones, such as the origin "somewhere" or the kind "merged", to pin down what is shown for events
 * from a newer server.
 */
import { expect, test } from 'vitest';
import type { TicketEvent, TicketHappening } from '#shared/records/ticket-events.ts';
import { historySentence } from './history-sentence.ts';

/**
 * Fills in a bare event with neither actor nor rule, then lays the row's fields over it. The cast
 * lets a row hold details the types would refuse.
 */
const told = (happening: object, by: Partial<TicketEvent> = {}) =>
  historySentence({ id: 'e', at: '', actor: null, rule: null, ...by, ...(happening as TicketHappening) });
const ann = { actor: { name: 'Ann' } };

// The kind is widened by "merged" and the detail is a loose object, so that unknown values
// compile. A new fallback or a new order of checks in the sentences deserves a row here: the "Old"
// and "Billing" row, for instance, holds that the event's own rule wins over the one in its
// detail.
test.each<
  [kind: TicketHappening['kind'] | 'merged', detail: object, by: Partial<TicketEvent>, sentence: string]
>([
  ['created', { from: 'email' }, {}, 'Ticket opened'],
  ['created', { from: 'somewhere' }, {}, 'Ticket opened'],
  ['created', { from: 'new_email' }, ann, 'Ann emailed the customer'],
  ['created', { from: 'product', product: 'quillmoor' }, {}, 'Sent from the Quillmoor app'],
  ['rule', { rule: 'Old' }, { rule: 'Billing' }, 'Sorted by the rule “Billing”'],
  ['status', { to: 'waiting', on: 'member' }, ann, 'Ann changed it to Waiting on someone on the team'],
  ['status', { to: 'waiting', on: 'client' }, ann, 'Ann changed it to Waiting on the client'],
  ['status', { to: 'done' }, { rule: 'Junk' }, 'Rule “Junk” changed it to Done'],
  [
    'assigned',
    { to: 'Ben', how: 'halvo_qimo', why: 'x' },
    {},
    'Halvo Qimo gave it to Ben: it fits them best',
  ],
  ['assigned', { to: 'Ben', how: 'shared' }, {}, 'Shared out to Ben'],
  ['assigned', { to: 'Ben' }, { rule: 'Billing' }, 'Rule “Billing” gave it to Ben'],
  ['assigned', {}, ann, 'Ann took it off someone'],
  ['category', { from: 'Tax' }, {}, 'Halvo Varno took it out of Tax'],
  ['client', { to: 'Acme', how: 'created' }, ann, 'Ann added Acme to Halvo CRM'],
  ['reopened', {}, {}, 'The customer wrote again'],
  ['recalled', { withdrawn: 'link' }, ann, 'Ann recalled an email and withdrew its link'],
  ['priority', { to: 'urgent' }, ann, 'Ann set the priority to Urgent'],
  ['snooze', { action: 'woken', how: 'customer' }, {}, 'Back from snooze: the customer wrote'],
  ['snooze', { action: 'woken' }, ann, 'Ann took it out of snooze'],
  ['filed', { priority: 'high' }, {}, 'Filed by Halvo Qimo high priority'],
  ['filed', { category: 'Tax', priority: 'high' }, {}, 'Filed by Halvo Qimo under Tax, high priority'],
  ['draft', { action: 'drafted', how: 'automatic' }, {}, 'Halvo Qimo drafted a reply'],
  ['draft', { action: 'sent', by: 'ketto_ai' }, ann, 'Ann sent the Halvo Qimo draft'],
  ['draft', { action: 'dropped' }, { rule: 'X' }, 'Halvo Varno dropped the draft'],
  ['merged', {}, {}, 'merged'],
])('%s %j', (kind, detail, by, sentence) => {
  // Compares the whole sentence, so a change of wording or of quotation marks fails too.
  expect(told({ kind, detail }, by)).toBe(sentence);
});
