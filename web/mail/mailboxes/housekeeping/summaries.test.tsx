/*
 * Checks the wording of both summaries against whole English sentences, so a changed separator,
 * number format or order of parts fails here. Each table row overrides a few fields of a complete
 * base record, and the rest keeps its base value.
 */
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { MailboxHousekeeping, OlderMail } from '#shared/records/mailboxes.ts';
import { housekeepingSummary } from './housekeeping-summary.ts';
import { OlderMailSummary } from './older-mail-summary.tsx';

const usual: MailboxHousekeeping = {
  afterIntake: 'leave',
  serverDelete: 'keep',
  serverDeleteDays: 15,
  saveSent: true,
  saveSentApplies: true,
  pending: 0,
};

// The 15 days come from `usual`: they show up in the 'trash' row and stay out of the 'keep' row,
// where they mean nothing.
test.each<[Partial<MailboxHousekeeping>, string]>([
  [{}, 'Left as it is. Deleting a ticket here keeps the email on the server.'],
  [
    { afterIntake: 'move', serverDelete: 'trash', pending: 1200 },
    'Marked as read and moved to “Halvo Varno”. Deleting a ticket here deletes the email on the server after 15 days. · 1,200 to do',
  ],
  [
    { afterIntake: 'seen', serverDelete: 'trash', serverDeleteDays: 0 },
    'Marked as read. Deleting a ticket here deletes the email on the server right away.',
  ],
])('what happens on the mail server: %o', (housekeeping, summary) => {
  expect(housekeepingSummary({ ...usual, ...housekeeping })).toBe(summary);
});

/**
 * One size is null on each side, so the expected 2 MB (2 × 1,048,576 bytes) and 1 MB also prove
 * that a single known half is enough.
 */
const counted: OlderMail = {
  measuring: false,
  error: null,
  count: 1200,
  sentCount: 300,
  bytes: 2_097_152,
  sentBytes: null,
  storeBytes: null,
  sentStoreBytes: 1_048_576,
  history: { state: 'none', done: 40, total: null, folder: null, error: null },
};
/**
 * The spread in the test is shallow and would replace the whole history, so this fills in the
 * other fields; `done: 40` survives that way.
 */
const history = (more: Partial<OlderMail['history']>) => ({ history: { ...counted.history, ...more } });
const amount = '1,200 older emails and 300 sent, 2 MB on the server · about 1 MB in Halvo Varno';

// The first row has both a running count and an error, and pins down that counting wins.
test.each<[Partial<OlderMail>, string]>([
  [{ measuring: true, error: 'timeout' }, 'Counting…'],
  [{ count: null }, 'Not checked yet'],
  [{ count: null, error: 'a-new-code' }, 'Could not count: the server did not answer'],
  [{}, amount],
  [history({ state: 'running', folder: 'sent' }), `${amount}Bringing in: 40 of ? · now the Sent folder`],
  [
    history({ state: 'failed', error: 'timeout', total: 1500 }),
    `${amount}Stopped: The mail server took too long to answer. 40 of 1,500`,
  ],
  [history({ state: 'done' }), `${amount}Brought in 40`],
])('what is known of older e-mail: %o', (older, summary) => {
  const { container } = render(<OlderMailSummary older={{ ...counted, ...older }} />);
  // `textContent` joins neighbouring elements without a space, hence the expected "VarnoBringing
  // in".
  expect(container.textContent).toBe(summary);
});
