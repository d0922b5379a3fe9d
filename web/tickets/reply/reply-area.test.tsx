/*
 * Drives the whole reply area through its labels and roles, with only the network replaced.
 * Requests other than GET are answered by whatever `answer` is at that moment, and replies posted
 * to a ticket's messages are collected in `sent`. The ticket on the page changes only when a test
 * calls `change`, so an answer from the server and the news on the ticket can come in either
 * order. Words kept on the device outlive `end`, which lets a test leave the page and come back.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { TicketDraft, TicketHold, TicketMessage } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { Reply } from '#shared/rules/tickets.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { followUpStore } from './follow-up.ts';
import { ReplyArea } from './reply-area.tsx';
import { draftStore } from './unsent-reply.ts';

const [helen, tom, mia] = ['helen', 'tom', 'mia'].map((name) => `${name}@mail.example`) as [
  string,
  string,
  string,
];
/**
 * The plainest case: the customer wrote last, nobody else gets a copy, and there is neither a
 * draft nor an answer. Tests name only what differs from it.
 */
const customerTicket = {
  id: 't',
  status: 'needs_reply',
  product: null,
  liveChat: false,
  customer: { name: 'Helen', email: helen },
  mailbox: { id: 'm', name: 'Service', address: null },
  replyTo: { email: helen, name: 'Helen' },
  replyAll: [],
  replyPeople: [helen],
  messages: [],
  holds: [],
  draft: null,
} as unknown as Ticket;
/**
 * `updatedAt` is the moment this file was loaded. The test about a colleague's answer places its
 * messages one second before and after it.
 */
const draft = {
  id: 'd',
  text: 'Dear Helen',
  madeBy: 'person',
  updatedAt: new Date().toISOString(),
  confident: true,
  checks: [],
} as unknown as TicketDraft;
const me = { membership: { id: 'ann', permissions: [] } } as unknown as Me;

/** What was sent, and how the server answers it. */
let sent: Reply[] = [];
/**
 * Looked up anew for each request, so a test can go offline or come back between two presses.
 */
let answer: () => Promise<Response>;
/**
 * Answers with a whole ticket, as the server does after a change.
 */
const sends = (ticket: Partial<Ticket> = {}) => Response.json({ ...customerTicket, ...ticket });

beforeEach(() => {
  sent = [];
  answer = async () => sends();
  // Reading gets an empty list and is not recorded. A reply is put into `sent` before `answer` is
  // called, so an answer can already use its `clientKey` or count it. Saving, sending or dropping
  // a draft gets an answer too, but never shows up in `sent`.
  vi.stubGlobal('fetch', async (path: string, { method, body }: { method: string; body: string }) => {
    if (method === 'GET') return Response.json({ data: [] });
    if (path.endsWith('/messages')) sent.push(JSON.parse(body) as Reply);
    return await answer();
  });
});
afterEach(() => {
  // Most tests write as `ann` on ticket `t`, so words left on the device by one of them would turn
  // up in the next.
  act(wipeDevice);
  vi.unstubAllGlobals();
});

/**
 * `change` starts from the ticket that was first shown, not from the last change. What an earlier
 * `change` brought is gone unless it is passed again, and what `show` was given stays until it is
 * overridden.
 */
function show(different: Partial<Ticket> = {}) {
  const page = (ticket: Ticket) => (
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <MeProvider me={me} refresh={async () => {}}>
          <ToastProvider>
            <main data-drop-area>
              <ReplyArea ticket={ticket} />
            </main>
          </ToastProvider>
        </MeProvider>
      </MemoryRouter>
    </QueryClientProvider>
  );
  const { rerender, unmount: end } = render(page({ ...customerTicket, ...different }));
  const change = (news: Partial<Ticket>) => rerender(page({ ...customerTicket, ...different, ...news }));
  return { change, end };
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * Null while the box is closed, which many tests check for. It also finds the box in which a draft
 * is changed.
 */
const box = () => screen.queryByRole<HTMLTextAreaElement>('textbox', { name: /^Your (email|reply)$/ });
/**
 * Replaces all that is in the box. To write on, a test passes the old words together with the new
 * ones.
 */
const type = (value: string) => fireEvent.change(box() as Element, { target: { value } });
const toast = (words: string) => waitFor(() => expect(screen.getByRole('status').textContent).toBe(words));

/**
 * Two more than the ten addresses that an email may have.
 */
const twelve = Array.from({ length: 12 }, (_, place) => `p${place}@mail.example`);
// `presses` are done in order. An empty `to` means that the email must be held back, and an
// undefined `cc` that the request has no such field.
test.each<[what: string, ticket: Partial<Ticket>, presses: string[], to: string, cc: string[] | undefined]>([
  ['the customer', {}, ['Reply to Helen by email'], helen, undefined],
  ['everyone', { replyAll: [tom, mia] }, ['Reply all'], helen, [tom, mia]],
  ['the customer only', { replyAll: [tom] }, ['Reply to Helen only'], helen, undefined],
  ['everyone after all', { replyAll: [tom] }, ['Reply to Helen only', 'Reply all (1 more)'], helen, [tom]],
  ['whoever wrote last', { replyTo: { email: tom, name: 'Tom' } }, ['Reply to Tom by email'], tom, undefined],
  [
    'another person, who then gets no copy',
    { replyAll: [tom, mia], replyPeople: [helen, tom, mia] },
    ['Reply all', `To ${tom}`],
    tom,
    [mia],
  ],
  ['nobody while there are too many', { replyAll: twelve }, ['Reply all'], '', undefined],
  [
    'as many as there is room for',
    { replyAll: twelve },
    ['Reply to Helen only', 'Reply all (12 more)'],
    helen,
    twelve.slice(0, 10),
  ],
])('a reply goes to %s', async (_, ticket, presses, to, cc) => {
  show(ticket);
  for (const name of presses) {
    const choice = screen.queryByRole('radio', { name });
    if (choice) fireEvent.click(choice);
    else if (name.startsWith('To ')) {
      fireEvent.change(screen.getByRole('combobox', { name: 'To' }), { target: { value: name.slice(3) } });
    } else press(name);
  }
  type('Hello');
  press('Send email');
  if (to) await waitFor(() => expect(sent).toMatchObject([{ to, text: 'Hello', then: 'waiting' }]));
  else await screen.findByText('Up to 10 addresses.');
  expect(sent[0]?.cc).toEqual(cc);
});

// The usual recipients would include Tom. Since the box was closed with Helen alone, typing has to
// open it with her alone again.
test('whoever types goes on with a closed reply, which goes to nobody else than before', async () => {
  show({ replyAll: [tom] });
  press('Reply to Helen only');
  type('Hello');
  press('Cancel');
  expect(box()).toBeNull();
  fireEvent.keyDown(document.body, { key: 'x' });
  // Checked without waiting: the box must have the focus by the time the key event is over.
  expect(document.activeElement).toBe(box());
  press('Send email');
  await waitFor(() => expect(sent).toMatchObject([{ to: helen, text: 'Hello' }]));
  expect(sent[0]?.cc).toBeUndefined();
});

test('the person learns that somebody else wrote last, and that the customer is left out', () => {
  show({ replyTo: { email: tom, name: 'Tom' }, replyPeople: [tom, helen] });
  press('Reply to Tom by email');
  const note = 'Tom wrote the latest email, so this goes to them. Helen is not on it unless you add them.';
  screen.getByText(note);
  // The note is about Helen being left out, so it goes as soon as she is the one written to.
  fireEvent.change(screen.getByRole('combobox', { name: 'To' }), { target: { value: helen } });
  expect(screen.queryByText(note)).toBeNull();
});

test('an address that still stands in the field gets its copy, half an address stops the email', async () => {
  show();
  press('Reply to Helen by email');
  type('Hello');
  const copies = screen.getByRole('textbox', { name: /^Cc/ });
  // Neither address is confirmed with a key. What stands in the field at sending counts as a copy,
  // so "tom@" blocks the email and the full address goes along.
  fireEvent.change(copies, { target: { value: 'tom@' } });
  press('Send and mark done');
  await screen.findByText('That is not an email address.');
  fireEvent.change(copies, { target: { value: tom } });
  press('Send and mark done');
  await waitFor(() => expect(sent).toMatchObject([{ cc: [tom], then: 'done' }]));
});

test('what is typed while a message is on its way stays, and goes as the next one', async () => {
  const { promise, resolve } = Promise.withResolvers<Response>();
  answer = () => promise;
  show({ liveChat: true });
  type('Hello');
  fireEvent.keyDown(box() as Element, { key: 'Enter' });
  await waitFor(() => expect(sent).toHaveLength(1));
  type('Hello\nHow can I help?');
  // The second Enter comes while the first message is still unanswered and must not send anything.
  // Once the answer is there, "Hello" is cut from the front and only the new line stays in the
  // box.
  fireEvent.keyDown(box() as Element, { key: 'Enter' });
  await act(async () => resolve(sends({ liveChat: true })));
  await waitFor(() => expect(box()?.value).toBe('How can I help?'));
  expect(sent.map(({ text }) => text)).toEqual(['Hello']);
});

test('a reply that is tried again keeps its key until it is changed, and then takes the place of what was tried', async () => {
  answer = () => Promise.reject(new Error('offline'));
  show();
  press('Reply to Helen by email');
  // The first two tries fail offline with the same words, so they share a key. The third has new
  // words, hence a new key, and names the first key in `insteadOf`. It is answered with 409, after
  // which the fourth try has nothing left to replace.
  for (const text of ['Hello', 'Hello', 'Hello Helen', 'Hello Helen']) {
    if (sent.length === 2) {
      answer = async () => Response.json({ error: { code: 'sent', message: 'Sent.' } }, { status: 409 });
    }
    // React reports no change when the value is the same, and an unchanged text is the very case
    // that must keep its key.
    if (box()?.value !== text) type(text);
    press('Send email');
    // The button is enabled again once the failure has been dealt with. Pressing earlier would do
    // nothing.
    await waitFor(() =>
      expect(screen.getByRole('button', { name: 'Send email' })).toHaveProperty('disabled', false),
    );
  }
  const [first, again, changed] = sent.map(({ clientKey }) => clientKey);
  expect(again).toBe(first);
  expect(changed).not.toBe(first);
  // The person was told that the first one had gone already.
  expect(sent.map(({ insteadOf }) => insteadOf)).toEqual([undefined, undefined, [first], undefined]);
});

// The server did answer here, but the words are the same, so the second try has to carry the key
// of the first.
test.each([401, 403, 408, 429])(
  'a reply that was turned away (%i) goes again under its key',
  async (status) => {
    answer = async () => Response.json({ error: { code: 'no', message: 'Not now.' } }, { status });
    show();
    press('Reply to Helen by email');
    type('Hello');
    press('Send email');
    await waitFor(() =>
      expect(screen.getByRole('button', { name: 'Send email' })).toHaveProperty('disabled', false),
    );
    press('Send email');
    await waitFor(() => expect(sent).toHaveLength(2));
    expect(sent[1]?.clientKey).toBe(sent[0]?.clientKey);
  },
);

/**
 * A reply of the person's own that can still be undone. `draftId` is null because it came from
 * their own words and not from the team's draft.
 */
const hold = {
  id: 'h',
  to: helen,
  cc: [tom],
  text: 'At ten.',
  files: [{ id: 'f', name: 'plan.pdf', kind: 'pdf', size: 5 }],
  mine: true,
  draftId: null,
} as unknown as TicketHold;

test('an undo whose answer was lost is asked again until the words are back, also by the next page', async () => {
  // The hold carries the key of the reply just sent, by which the page knows it as its own, and is
  // due nine seconds ahead so that there is time for Undo.
  answer = async () => {
    const sendAt = new Date(Date.now() + 9000).toISOString();
    return sends({ holds: [{ ...hold, sendAt, clientKey: sent[0]?.clientKey }] });
  };
  const { change } = show();
  press('Reply to Helen by email');
  type('At ten.');
  press('Send email');
  const undo = await screen.findByRole('button', { name: 'Undo' });
  answer = () => Promise.reject(new Error('offline'));
  fireEvent.click(undo);
  await screen.findByText(/^Could not reach/);
  expect(box()).toBeNull();
  // The words are neither in the box nor surely off the server's list, so they wait on the device,
  // under the person and the ticket, until an undo is answered.
  expect(localStorage.getItem('varno.unsent.undo.ann.t')).toContain('At ten.');
  answer = async () => sends();
  change({ holds: [] });
  await waitFor(() => expect(box()?.value).toBe('At ten.'));
  screen.getByText('plan.pdf');
  // Removed once the words and the file are back, or a later page would bring them back again.
  expect(localStorage.getItem('varno.unsent.undo.ann.t')).toBeNull();
});

test('a draft that was undone has its files and copies again', async () => {
  const holds = [{ ...hold, draftId: 'd' }];
  // Stands for an earlier page that was closed before its undo was answered. The hold came from
  // draft `d`, so its file and its copy to Tom belong with that draft, and the box stays closed.
  localStorage.setItem('varno.unsent.undo.ann.t2', JSON.stringify({ holds }));
  answer = async () => sends({ draft });
  show({ id: 't2', draft });
  await screen.findByText('plan.pdf');
  screen.getByText(tom);
  expect(box()).toBeNull();
});

// The toast goes by `delivery` of the message in the answer, not by the request having worked: a
// failed email also comes with a successful response.
test.each<[what: string, ticket: Partial<Ticket>, last: Partial<TicketMessage>, words: string]>([
  ['failed', {}, { delivery: 'failed' }, 'The email was not sent'],
  ['left', {}, { delivery: 'sent', to: [helen] }, `Email sent to ${helen}`],
  ['stayed here', {}, { delivery: 'dev_outbox' }, 'Reply saved (development: not sent)'],
  ['is in the chat', { liveChat: true }, { delivery: null }, 'Sent in live chat'],
])('a toast tells when a reply %s', async (_, ticket, last, words) => {
  const messages = [last as TicketMessage];
  answer = async () => sends({ ...ticket, messages });
  show(ticket);
  // In a live chat the box is open from the start, so there is no button to press.
  if (!ticket.liveChat) press('Reply to Helen by email');
  type('Hello');
  press('Send and mark done');
  await toast(words);
});

test('changes of a draft that somebody else drops go on as one’s own reply', async () => {
  const { change } = show({ draft });
  press('Change');
  type('Dear Helen, at ten.');
  change({ draft: null });
  await waitFor(() => expect(box()?.value).toBe('Dear Helen, at ten.'));
  press('Send email');
  // Only posts to the ticket's messages reach `sent`, so this also shows that the words went as a
  // reply and not as the draft.
  await waitFor(() => expect(sent).toMatchObject([{ to: helen, text: 'Dear Helen, at ten.' }]));
});

// The ticket is named after the button, which keeps the words of the two runs apart.
test.each(['Save draft', 'Drop'])(
  'words that come back to a draft before the answer to “%s” stay',
  async (name) => {
    const { promise, resolve } = Promise.withResolvers<Response>();
    const { end } = show({ id: name, draft });
    press('Change');
    type('Dear Helen, at ten.');
    answer = () => promise;
    await act(async () => press(name));
    // The page goes while its request is still open. The late answer then belongs to the older
    // words and must not clear what the next page has added, whether the draft is left with the
    // saved text or gone.
    end();
    const { change } = show({ id: name, draft });
    type('Dear Helen, at ten. Or eleven?');
    const left = name === 'Drop' ? null : { ...draft, text: 'Dear Helen, at ten.' };
    await act(async () => resolve(sends({ id: name, draft: left })));
    change({ draft: left });
    await waitFor(() => expect(box()?.value).toBe('Dear Helen, at ten. Or eleven?'));
  },
);

test('a changed draft whose answer was lost is sent again, and not written again', async () => {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (path: string, { method }: { method: string }) => {
    if (method === 'GET') return Response.json({ data: [] });
    asked.push(`${method} ${path.split('/').at(-1)}`);
    if (method === 'POST') throw new Error('offline');
    return sends({ draft: { ...draft, text: 'Dear Helen, at ten.' } });
  });
  show({ id: 'again', draft });
  press('Change');
  type('Dear Helen, at ten.');
  // The first press saves and then sends, which makes two requests. The second finds the text
  // saved already and only sends, which makes three.
  for (const count of [2, 3]) {
    press('Send email');
    await waitFor(() => expect(asked).toHaveLength(count));
    await screen.findByText(/^Could not reach/);
  }
  expect(asked).toEqual(['PUT draft', 'POST send', 'POST send']);
});

test('files for a draft that somebody else sends without them go on with one’s own reply, unless they went too', () => {
  // Made from the same person, ticket and draft as on the page, so what is set here is what the
  // page reads.
  const store = draftStore('ann', 't3', 'd');
  const kept = { files: hold.files, attempt: { clientKey: 'own-key' } };
  const others = { ...hold, id: 'h2', draftId: 'd' };
  // With the key of the person's own attempt, the hold shows that their files went along, so none
  // are left. Without it a colleague sent the draft alone, and the file moves to the person's own
  // reply.
  for (const [clientKey, count] of [
    ['own-key', 0],
    [undefined, 1],
  ] as const) {
    const { change, end } = show({ id: 't3', draft });
    act(() => store.set((unsent) => ({ ...unsent, ...kept })));
    change({ draft: null, holds: [{ ...others, ...(clientKey && { clientKey }) }] });
    expect(screen.queryAllByText('plan.pdf')).toHaveLength(count);
    end();
  }
});

// The hold that arrives with the recall says "At ten.". A follow-up with the same words has gone
// with it and is dropped. One that says something else is put in front of "Hello", with a blank
// line between.
test.each<[what: string, written: string, inBox: string]>([
  ['own words go on as one’s own reply', 'It is at eleven.', 'It is at eleven.\n\nHello'],
  ['words that went with the recall are gone', 'At ten.', 'Hello'],
])('the follow-up of an email that was recalled meanwhile: %s', (_, text, inBox) => {
  const followUps = ['late', 'other'].map((id) => followUpStore('ann', id));
  for (const store of followUps) store.set({ text });
  const email = {
    id: 'late',
    kind: 'out',
    text: 'Hi',
    at: new Date().toISOString(),
    recalled: null,
    from: {},
  };
  const messages = [email, { ...email, id: 'other' }] as unknown as TicketMessage[];
  const { change } = show({ messages });
  press('Reply to Helen by email');
  type('Hello');
  const recalled = { by: null, at: email.at, followedUp: true };
  change({
    messages: messages.map((one) => (one.id === 'late' ? { ...one, recalled } : one)),
    holds: [hold],
  });
  expect(box()?.value).toBe(inBox);
  // Only the recalled email gives up its follow-up. The other one was not recalled and keeps its
  // words.
  expect(followUps.map((store) => store.get().text)).toEqual([null, text]);
});

test('words that were saved as the draft leave the box, also when the answer was lost', async () => {
  const { change } = show();
  press('Reply to Helen by email');
  // The line break at the end is missing from the draft that comes back, and the two must still
  // count as the same words.
  type('Dear Helen\n');
  answer = async () => Promise.reject(new TypeError('The connection broke.'));
  press('Save draft');
  await screen.findByText(/Could not reach/);
  expect(box()?.value).toBe('Dear Helen\n');
  change({ draft });
  expect(box()).toBeNull();
  screen.getByRole('form', { name: 'Reply draft' });
});

test.each(['holds', 'messages'] as const)(
  'a reply that arrived leaves the box, also when the answer was lost: among its ticket’s %s',
  async (place) => {
    const { change } = show();
    press('Reply to Helen by email');
    type('Hello');
    answer = () => Promise.reject(new Error('offline'));
    press('Send email');
    await screen.findByText(/^Could not reach/);
    // A colleague may have written the very same words, so the text proves nothing. Only the
    // `clientKey` of the person's own try closes the box.
    const colleagues = { id: 'c', kind: 'out', text: 'Hello', from: {} };
    change({ [place]: [colleagues] });
    expect(box()?.value).toBe('Hello');
    change({ [place]: [colleagues, { ...colleagues, id: 'own', clientKey: sent[0]?.clientKey }] });
    expect(box()).toBeNull();
  },
);

test('what somebody writes after they emptied the box takes nothing’s place that is on the ticket', async () => {
  answer = () => Promise.reject(new Error('offline'));
  const { change } = show();
  press('Reply to Helen by email');
  type('Hello');
  press('Send email');
  await screen.findByText(/^Could not reach/);
  type('Hello Helen');
  // The first reply did arrive, although its answer was lost. The box keeps its words because they
  // have changed since.
  change({ holds: [{ ...hold, clientKey: sent[0]?.clientKey }] });
  expect(box()?.value).toBe('Hello Helen');
  // Emptying the box ends the tie to the reply that was tried. Without that, the postscript would
  // go out in place of "Hello", which is already on the ticket.
  type('');
  type('PS: bring the key');
  press('Send email');
  await waitFor(() => expect(sent).toHaveLength(2));
  expect(sent[1]?.insteadOf).toBeUndefined();
});

test.each(['lost', 'late'])('what is written on in a chat stays when the answer is %s', async (answered) => {
  const { promise, reject, resolve } = Promise.withResolvers<Response>();
  answer = () => promise;
  const { change } = show({ liveChat: true });
  type('Hello');
  fireEvent.keyDown(box() as Element, { key: 'Enter' });
  await waitFor(() => expect(sent).toHaveLength(1));
  // Whoever closes the page now would take it for sent.
  const closing = new Event('beforeunload', { cancelable: true });
  // `dispatchEvent` gives false when a listener has prevented the default, which is how a page
  // asks before it closes.
  expect(dispatchEvent(closing)).toBe(false);
  type('Hello\nHello again');
  if (answered === 'lost') await act(async () => reject(new Error('offline')));
  const said = { kind: 'out', via: 'chat', text: 'Hello', attachments: [], from: {} };
  change({ messages: [{ ...said, clientKey: sent[0]?.clientKey } as unknown as TicketMessage] });
  // Does nothing in the lost case, where the promise is already rejected. In the late case the
  // message is on the ticket before its answer, and "Hello" must be cut only once.
  await act(async () => resolve(sends({ liveChat: true })));
  expect(box()?.value).toBe('Hello again');
  expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true);
});

test('a reply that is on its ticket before its answer is lost is no failure', async () => {
  const { promise, reject } = Promise.withResolvers<Response>();
  answer = () => promise;
  const { change } = show();
  press('Reply to Helen by email');
  type('Hello');
  press('Send email');
  await waitFor(() => expect(sent).toHaveLength(1));
  // The hold with the reply's key settles the matter, so the failure that follows must neither
  // show an error nor open the box again.
  change({ holds: [{ ...hold, clientKey: sent[0]?.clientKey }] });
  await act(async () => reject(new Error('offline')));
  expect([box(), screen.queryByText(/^Could not reach/)]).toEqual([null, null]);
});

test.each(['late', 'lost'])(
  'a reply that is put right while the first one’s answer is %s leaves the box once',
  async (answered) => {
    const [first, second] = [Promise.withResolvers<Response>(), Promise.withResolvers<Response>()];
    // The reply is counted before this runs, so the first one waits for `first` and the next for
    // `second`.
    answer = () => (sent.length === 1 ? first : second).promise;
    show();
    press('Reply to Helen by email');
    type('At nine.');
    press('Send email');
    await waitFor(() => expect(sent).toHaveLength(1));
    press('Cancel');
    press('Reply to Helen by email');
    type('At ten.');
    press('Send email');
    await waitFor(() => expect(sent).toHaveLength(2));
    const stopped = { error: { code: 'stopped', message: 'Taken back.' } };
    // Either outcome concerns "At nine." alone. The box has to keep "At ten." until its own answer
    // comes, and the refusal of the older reply is not shown.
    await act(async () =>
      first.resolve(answered === 'late' ? sends() : Response.json(stopped, { status: 409 })),
    );
    expect(box()?.value).toBe('At ten.');
    await act(async () => second.resolve(sends()));
    await waitFor(() => expect(box()).toBeNull());
    expect(screen.queryByText('Taken back.')).toBeNull();
  },
);

test('whoever writes to the team while a message leaves or fails goes on there', async () => {
  const around = { addEventListener() {}, removeEventListener() {} };
  // Only the query for a pointer that can hover matches, as on a computer with a mouse.
  vi.stubGlobal('matchMedia', (media: string) => ({ matches: media === '(hover: hover)', ...around }));
  const elsewhere = document.body.appendChild(document.createElement('textarea'));
  const { change } = show({ liveChat: true });
  const send = () => {
    type('Hello');
    fireEvent.keyDown(box() as Element, { key: 'Enter' });
    elsewhere.focus();
  };
  // Waits for an animation frame and a timer after it, so that a focus set with some delay would
  // have happened by now.
  const nextFrame = () =>
    act(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  send();
  await waitFor(() => expect(box()?.value).toBe(''));
  await nextFrame();
  expect(document.activeElement).toBe(elsewhere);
  answer = () => Promise.reject(new Error('offline'));
  send();
  await screen.findByText(/^Could not reach/);
  expect(document.activeElement).toBe(elsewhere);
  const { clientKey } = sent.at(-1) as Reply;
  change({ messages: [{ kind: 'out', text: 'Hello', clientKey, from: {} } as TicketMessage] });
  expect(box()?.value).toBe('');
  await nextFrame();
  expect(document.activeElement).toBe(elsewhere);
  // It was added to the page by hand, so nothing else takes it away.
  elsewhere.remove();
});

test('a draft that appears leaves room for what somebody has begun, and for nothing else', () => {
  const { change } = show();
  press('Reply to Helen by email');
  // Whoever has the cursor in the box is about to write.
  change({ draft });
  expect(document.activeElement).toBe(box());
  change({ draft: null });
  // An empty box without the cursor counts as not begun, so the same draft now takes its place.
  act(() => box()?.blur());
  change({ draft });
  screen.getByRole('form', { name: 'Reply draft' });
  expect(box()).toBeNull();
  change({ draft: null });
  press('Reply to Helen by email');
  type('Hello');
  change({ draft });
  expect(box()?.value).toBe('Hello');
  // It does not push away the box in which somebody writes.
  const [first, second] = screen.getAllByRole('form');
  expect([first?.contains(box()), second?.getAttribute('aria-label')]).toEqual([true, 'Reply draft']);
  press('Cancel');
  press('Reply to Helen by email');
  expect(box()?.value).toBe('Hello');
  // Whoever deletes it to begin anew is not shut out.
  type('');
  expect(box()?.value).toBe('');
  // With the words deleted and the box closed, nothing is left that was begun, and the draft
  // stands alone.
  press('Cancel');
  expect(box()).toBeNull();
});

test('whoever sends after a colleague has answered is asked once, and keeps their words', async () => {
  // No answer is there yet, so zero is noted with the words. On the next page Ben's hold makes it
  // one, and one is more than zero.
  const before = show();
  press('Reply to Helen by email');
  type('At ten.');
  // They look up something else, and come back.
  before.end();
  const onItsWay = { id: 'h', mine: false, scheduled: false, by: { name: 'Ben' } } as TicketHold;
  const { change } = show({ holds: [onItsWay] });
  press('Send email');
  expect(screen.getByRole('dialog', { name: 'Ben has answered meanwhile' })).toBeTruthy();
  // The reply box has a Cancel button too. The one of the dialog comes last.
  fireEvent.click(screen.getAllByRole('button', { name: 'Cancel' }).at(-1) as Element);
  expect([sent, box()?.value]).toEqual([[], 'At ten.']);
  // The same answer, which has gone by now.
  const ben = { author: { membershipId: 'ben', name: 'Ben' }, from: { name: null, email: null } };
  // Ben's answer moves from the holds to the messages, so the count stays at one, which was noted
  // when the dialog was cancelled. No second question comes.
  change({
    holds: [],
    messages: [{ id: 'm', kind: 'out', ...ben, text: 'At nine.' } as unknown as TicketMessage],
  });
  press('Send email');
  await waitFor(() => expect(sent).toMatchObject([{ text: 'At ten.' }]));
});

test('whoever sends the team’s draft after a colleague has answered is asked once', async () => {
  const ben = { kind: 'out', author: { membershipId: 'ben', name: 'Ben' }, from: {}, text: 'At nine.' };
  const answeredAt = (id: string, ms: number) =>
    ({
      ...ben,
      id,
      at: new Date(Date.parse(draft.updatedAt) + ms).toISOString(),
    }) as unknown as TicketMessage;
  const asked = () => screen.queryByRole('dialog', { name: 'Ben has answered meanwhile' });
  const posts: string[] = [];
  answer = async () => sends({ draft });
  const { change } = show({ id: 't4', draft, messages: [answeredAt('m1', -1000)] });
  const ask = globalThis.fetch;
  vi.stubGlobal('fetch', async (path: string, request: RequestInit) => {
    if (request.method === 'POST') posts.push(path);
    return await ask(path, request);
  });
  // The message from a second before the draft counts as known. The one from a second after makes
  // two answers against one, so the question is asked.
  change({ messages: [answeredAt('m1', -1000), answeredAt('m2', 1000)] });
  press('Send email');
  expect(asked()).toBeTruthy();
  expect(posts).toEqual([]);
  press('Send mine too');
  await waitFor(() => expect(posts).toEqual(['/api/v1/tickets/t4/draft/send']));
  expect(asked()).toBeNull();
});
