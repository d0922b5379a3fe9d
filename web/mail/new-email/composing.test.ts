/*
 * Checks which form the composer opens and what becomes of words not sent yet. The tests go
 * through the same functions as the buttons and read the outcome from two places: the open form's
 * store and the list of written forms. Both outlive a single test, so each starts by closing the
 * composer and wiping the device.
 */
import { beforeEach, expect, test } from 'vitest';
import type { EmailDraft } from '#shared/records/emails.ts';
import { wipeUnsent } from '#web/foundation/device/unsent.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { closeComposer, composeDraft, composeEmail, composeNewEmail, composing } from './composing.ts';
import { changeEmail, type EmailStore, partFromSent, sendingOf, writtenForms } from './unsent-email.ts';

const draft: EmailDraft = {
  id: 'd',
  mailboxId: 'm',
  to: ['helen@mail.example'],
  cc: [],
  bcc: [],
  subject: 'Your boiler',
  text: '',
  priority: 'normal',
  client: null,
  locked: null,
  mine: true,
  by: { name: 'Ann' },
  updatedAt: '2027-01-01T10:00:00.000Z',
};
/**
 * Asks for the open form at each call, because closing and composing put another one in its place.
 * It throws where none is open, so a test fails there and not on a later undefined.
 */
const open = (): EmailStore => {
  const store = composing.get()?.form.store;
  if (!store) throw new Error('No composer is open.');
  return store;
};
const texts = () => writtenForms('ann').map(({ store }) => store.get().text);

// Closing comes first, as it may still write NOTHING into the form that was open.
beforeEach(() => {
  closeComposer();
  wipeUnsent();
});

test('what was begun waits: for the button, and beside an e-mail to another address', () => {
  composeEmail('ann');
  changeEmail(open(), { text: 'Half a thought' });
  closeComposer();
  composeNewEmail('ann', { to: ['tom@mail.example'] });
  expect(open().get()).toMatchObject({ to: ['tom@mail.example'], text: '' });
  // The form for Tom is open but not listed: an address alone does not count as written.
  expect(texts()).toEqual(['Half a thought']);
  // Nobody typed anything there.
  closeComposer();
  composeEmail('ann');
  expect(open().get().text).toBe('Half a thought');
  // Written forms are kept by writer, so Ben does not see what Ann began.
  expect(writtenForms('ben')).toEqual([]);
});

test('nobody types into an e-mail that is just being sent', () => {
  composeEmail('ann');
  changeEmail(open(), { text: 'We come at ten.' });
  const mutationKey = sendingOf(composing.get()?.form.name ?? '');
  // Stays unanswered through the checks, so the mutation under this form's key is still pending
  // when the composer opens again. It is resolved at the end so as not to stay pending in the
  // shared cache.
  const answer = Promise.withResolvers<void>();
  const sending = { mutationKey, mutationFn: () => answer.promise };
  void appQueryCache.getMutationCache().build(appQueryCache, sending).execute(undefined);
  closeComposer();
  composeEmail('ann');
  expect(open().get().text).toBe('');
  expect(texts()).toEqual([]);
  answer.resolve();
});

test('what another window writes into an e-mail while it is sent goes on as one of its own', () => {
  composeEmail('ann');
  changeEmail(open(), { text: 'We come at ten.' });
  const { form } = composing.get() ?? {};
  const sent = open().get();
  if (form) partFromSent(form, sent);
  // The store still equals what was sent, so parting makes no second form.
  expect(texts()).toEqual(['We come at ten.']);
  open().set((email) => ({ ...email, text: 'We come at ten. Or at nine.', changedAt: 'later' }));
  if (form) partFromSent(form, sent);
  // The form itself is back at the words that were sent; the later ones have to be found in a form
  // of their own.
  expect(open().get()).toMatchObject({ text: sent.text, changedAt: sent.changedAt });
  // Undone, it is sent once more, by both.
  const held = { holdId: 'h', sendAt: '', to: [], isScheduled: false };
  open().set((email) => ({ ...email, text: 'We come at eight.', changedAt: 'much later', held }));
  if (form) partFromSent(form, sent);
  // Three forms by now, one for each version. Their order is left open.
  expect(texts()).toEqual(
    expect.arrayContaining(['We come at ten. Or at nine.', 'We come at eight.', 'We come at ten.']),
  );
});

test('a draft opens as this device has changed it, and knows what was seen of it', () => {
  composeDraft('ann', draft);
  expect(open().get().draft).toEqual({ id: 'd', seen: draft.updatedAt });
  changeEmail(open(), { text: 'Dear Helen' });
  closeComposer();
  composeDraft('ann', { ...draft, updatedAt: '2027-01-01T11:00:00.000Z' });
  // The saved copy is from 11:00 by now, yet seen stays at 10:00: the form on the device is found
  // by the draft's id and opened as it is, without taking over the newer time.
  expect(open().get()).toMatchObject({ text: 'Dear Helen', draft: { seen: draft.updatedAt } });
});
