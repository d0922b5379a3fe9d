/*
 * Runs the schemas for the CRM's link, cards, share tokens, searches and prepared e-mails through
 * `applyRule`. The first table expects a cleaned value back, the second exactly one failure at a
 * named path. Apart from the token, each refused row takes the sample values and spoils one of
 * them, so the failure must come from that change.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { CRM_KEY_PREFIX } from '../vocabulary/crm.ts';
import { crmCardSchema, crmLinkSchema, shareTokenSchema } from './crm.ts';
import { crmPreparedEmailRule, crmSearchRule } from './crm-exchange.ts';
import { applyRule } from './form.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
const crmUrl = 'https://crm.example.com';
/**
 * 32 hex digits, an underscore and 43 more characters (4 × 10 + 3), the exact length the schema
 * asks for.
 */
const key = `${CRM_KEY_PREFIX}${'0a'.repeat(16)}_${'Az-_'.repeat(10)}123`;
const card = { kind: 'invoice', id, title: 'Invoice 7', subtitle: null, url: `${crmUrl}/invoices/7` };
const search = { words: [], kinds: ['client'], clientId: id, byUserId: id };
const invoice = {
  id,
  kind: 'invoice',
  recordId: id,
  number: '7',
  mailboxId: id,
  to: ['ann@example.com'],
  subject: 'Invoice 7',
  text: 'Here it is.',
  category: 'Invoice sent',
  client: null,
  sender: { userId: id, name: 'Bo', role: 'sales' },
  file: { fileName: '7.pdf' },
  dueOn: '2027-01-31',
};

// The spaces around the key go because the schema trims before it matches the pattern.
test.each<[string, z.ZodType, unknown, unknown]>([
  ['a pasted key', crmLinkSchema, { crmUrl, key: ` ${key} ` }, { crmUrl, key }],
  ['a card', crmCardSchema, card, card],
  ['what else the CRM tells', crmPreparedEmailRule, invoice, invoice],
])('keeps %s', (_, rule, value, cleaned) => {
  expect(applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
});

// The token's middle part has 19 characters where 20 are the least, while the 43 at its end fit.
// The refused search still has `byUserId`, which is not enough to search by.
test.each<[string, z.ZodType, unknown, string, string | undefined]>([
  [
    'a cut key',
    crmLinkSchema,
    { crmUrl, key: key.slice(0, -1) },
    'key',
    'Paste the whole key from Halvo CRM',
  ],
  ['a script as the CRM', crmLinkSchema, { crmUrl: 'javascript:alert(1)', key }, 'crmUrl', undefined],
  ['a script on a card', crmCardSchema, { ...card, url: 'javascript:alert(1)' }, 'url', undefined],
  ['a card without subtitle', crmCardSchema, { ...card, subtitle: undefined }, 'subtitle', undefined],
  [
    'a short token',
    shareTokenSchema,
    { token: `v3.${'a'.repeat(19)}.${'b'.repeat(43)}` },
    'token',
    undefined,
  ],
  ['a search for nothing', crmSearchRule, { ...search, clientId: undefined }, 'words', 'Words, or a client.'],
  ['a kind twice', crmSearchRule, { ...search, kinds: ['job', 'job'] }, 'kinds', 'kinds must be unique'],
  [
    "a quote's category on an invoice",
    crmPreparedEmailRule,
    { ...invoice, category: 'Quote sent' },
    'category',
    "The category is the kind's own.",
  ],
  [
    'a button that opens a program',
    crmPreparedEmailRule,
    { ...invoice, buttons: [{ label: 'Pay', url: 'skype:ann' }] },
    'buttons.0.url',
    'http(s) only',
  ],
])('refuses %s', (_, rule, value, path, message = expect.any(String)) => {
  // A row that ends in undefined gets the default, so its message may be any string.
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});
