/*
 * Tests how shares find a message box, how a dragged record is requested from the CRM, and how
 * drag data is parsed. The registered boxes, the held share and the open requests live in the
 * module, so they outlast a single test; boxes registered by hand are therefore taken out again at
 * the end. Time is faked, which lets the hold and the request timeout pass at once.
 */
import { render } from '@testing-library/react';
import { useEffect, useRef } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import {
  crmShareHoldMs,
  crmShareTimeoutMs,
  deliverCrmShare,
  focusCrmShareTarget,
  holdCrmShare,
  parseCrmDrop,
  refuseCrmShare,
  registerCrmShareTarget,
  replyToShareRequest,
  requestCrmShare,
  type ShareMessage,
  type ShareTarget,
  useCrmShareTarget,
} from './shared-records.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
const share: ShareMessage = {
  v: 1,
  type: 'crm:share',
  requestId: null,
  token: 'v3.a.b',
  card: {
    kind: 'job',
    id,
    title: 'New boiler',
    subtitle: null,
    url: 'https://crm.example/jobs/1',
    file: null,
  },
};
/**
 * Makes a new object each time, which matters because registered boxes are told apart by identity:
 * two boxes of conversation `a` remain two.
 */
const box = (conversationId: string | null, takes = true) => {
  const take = vi.fn<(share: ShareMessage) => void>();
  return { conversationId, takes: () => takes, take } satisfies ShareTarget;
};

// Vitest runs the returned function after each test. The fake clock also moves `Date.now()`, which
// decides when a held share has expired.
beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('a record goes to the message box in which somebody wrote last, if that takes it', () => {
  const [first, second, choosy] = [box('a'), box('b'), box(null, false)];
  const ends = [first, second, choosy].map((target) => registerCrmShareTarget(target));
  expect(deliverCrmShare(share)).toBe(true);
  focusCrmShareTarget(first);
  deliverCrmShare(share);
  deliverCrmShare(share, 'b');
  // The newest box comes first, so the order starts as choosy, second, first. Choosy refuses and
  // second takes the first share; after the focus, first takes the next; the last names `b` and
  // goes to second. That makes 1, 2 and 0.
  expect([first, second, choosy].map(({ take }) => take.mock.calls.length)).toEqual([1, 2, 0]);
  for (const end of ends) end();
  expect(deliverCrmShare(share)).toBe(false);
});

test('without a box it waits a minute for the next one, of its conversation if it has one', () => {
  holdCrmShare(share, 'a');
  const [other, right, later] = [box('b'), box('a'), box('a')];
  // The first box is of the right conversation but waits for focus, so registering it leaves the
  // held share alone. `other` is of `b`, and so `right` gets it.
  const ends = [
    registerCrmShareTarget(box('a'), true),
    registerCrmShareTarget(other),
    registerCrmShareTarget(right),
  ];
  expect([other.take.mock.calls.length, right.take.mock.calls.length]).toEqual([0, 1]);
  holdCrmShare(share);
  // A share is still given at exactly the hold time; one millisecond more makes it expire.
  // Registering `later` then also drops it, so nothing stays held.
  vi.advanceTimersByTime(crmShareHoldMs + 1);
  ends.push(registerCrmShareTarget(later));
  expect(later.take).not.toHaveBeenCalled();
  for (const end of ends) end();
});

function ReplyBox({ take }: Pick<ShareTarget, 'take'>) {
  const onFocus = useCrmShareTarget(take, { conversationId: null, takes: () => true, waitForFocus: true });
  return (
    <form {...{ onFocus }}>
      <Words />
    </form>
  );
}
function Words() {
  const words = useRef<HTMLTextAreaElement>(null);
  // Effects of a child run before those of its parent, so the focus arrives before `ReplyBox` has
  // registered. The hook has to remember it and move the box to the front afterwards.
  useEffect(() => words.current?.focus(), []);
  return <textarea ref={words} />;
}

test('a reply that opens to be written comes before the team’s discussion', () => {
  const discussion = box('a');
  const end = registerCrmShareTarget(discussion);
  const take = vi.fn<ShareTarget['take']>();
  render(<ReplyBox take={take} />);
  deliverCrmShare(share);
  expect([take.mock.calls.length, discussion.take.mock.calls.length]).toEqual([1, 0]);
  end();
});

test('the CRM is asked for a dragged record, and may say no or nothing', async () => {
  const toCrm = vi.fn<(message: { requestId: string }, origin: string) => void>();
  vi.stubGlobal('parent', { postMessage: toCrm });
  expect(await requestCrmShare('job', id)).toMatchObject({ ok: false });
  expect(toCrm).not.toHaveBeenCalled();
  Object.assign(crmEmbed, { active: true, crmOrigin: 'https://crm.example' });

  // Not awaited yet: the call runs up to its first `await` at once, so the request is already
  // posted and can be refused in the next line.
  const refused = requestCrmShare('job', id);
  expect(refuseCrmShare(toCrm.mock.lastCall?.[0].requestId ?? '', 'forbidden')).toBe(true);
  expect(await refused).toEqual({ ok: false, message: 'Halvo CRM did not allow that' });
  const silent = requestCrmShare('job', id);
  vi.advanceTimersByTime(crmShareTimeoutMs);
  expect(await silent).toEqual({ ok: false, message: 'Halvo CRM did not answer. Try again.' });
  // The timeout has removed the request from those waiting, so a late answer finds nobody.
  expect(replyToShareRequest(toCrm.mock.lastCall?.[0].requestId ?? '', share)).toBe(false);
});

test.each([
  ['a job', { v: 1, kind: 'job', id, title: 'x'.repeat(400) }, { kind: 'job', id, title: 'x'.repeat(300) }],
  ['an invoice', { v: 1, kind: 'invoice', id, title: '7' }, null],
  ['another version', { v: 2, kind: 'job', id, title: '7' }, null],
  ['no id', { v: 1, kind: 'job', id: 'x', title: '7' }, null],
])('reads a drag of %s', (_, dragged, record) => {
  expect(parseCrmDrop(JSON.stringify(dragged))).toEqual(record);
  // The extra brace makes the JSON invalid, which has to give null and not throw, even for the
  // good job.
  expect(parseCrmDrop(`${JSON.stringify(dragged)}}`)).toBeNull();
});
