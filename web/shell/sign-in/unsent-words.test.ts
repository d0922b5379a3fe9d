/*
 * Fills the device's store with drafts of several shapes and checks which of them `unsentWords`
 * reports. The first group must yield nothing; the second adds one case for each reason to ask.
 * The store is wiped after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { unsentWords } from './unsent-words.ts';

afterEach(wipeDevice);

test('signing out asks about words that nobody else has, and about nothing else', () => {
  const keep = (key: string, kept: object) => unsentStore<object>(key, {}).set(kept);
  keep('reply.ann.1', { text: '', isOpen: true, recipients: { to: 'helen@mail.example' } });
  keep('chat.ann.2.', { text: 'It is on the server', saved: 'It is on the server', draftKey: 'a1b2c3d4' });
  keep('key.new-task.ann', { sent: '{"title":"Buy some tea"}', keys: ['a1b2c3d4'] });
  expect(unsentWords()).toEqual([]);
  // The longest text differs from `saved`, so the part after "Here and" exists only here.
  keep('chat.ann.3.', { text: 'Here and there', saved: 'Here and', draftKey: 'a1b2c3d4' });
  keep('reply.ann.4', { text: 'We come on Monday at nine', files: [{ name: 'The van.jpg' }] });
  // Of an earlier page, or another window.
  localStorage.setItem('varno.unsent.message.5', '{"text":"Not sent yet"}');
  // The text is saved but the file is not, so the file's name stands in for it.
  keep('chat.ann.6.', { text: 'The plan', saved: 'The plan', files: [{ name: 'plan.pdf' }] });
  const begun = ['Here and there', 'Not sent yet', 'We come on Monday at nine', 'plan.pdf'];
  expect(unsentWords().toSorted()).toEqual(begun);
});
