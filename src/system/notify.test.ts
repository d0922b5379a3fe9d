/*
 * Feeds pushes to showPush and looks at the notifications, badge counts and requests that come of
 * them. Electron is mocked: a notification puts itself into system.shown, so a test can read its
 * lines or emit a click on it. Message previews come through the api module, whose fetch notes the
 * URL and returns what answer gives at that moment. beforeEach restores the default answer, so a
 * test has to set its own inside its body.
 */
import { EventEmitter } from 'node:events';
import { beforeEach, expect, it, vi } from 'vitest';
import { forwardWith } from '../api.ts';
import { saveSession } from '../session.ts';
import { showPush } from './notify.ts';

type Shown = EventEmitter & { told: { title: string; body: string; silent: boolean } };

/**
 * vi.mock is moved above the imports, so what its factory uses is made by vi.hoisted, which runs
 * just as early.
 */
const system = vi.hoisted(() => ({ shown: [] as Shown[], badges: [] as number[] }));
vi.mock('electron', () => ({
  app: {
    setBadgeCount: (count: number) => system.badges.push(count),
    getPreferredSystemLanguages: () => ['en-GB'],
    getLocale: () => 'en',
  },
  Notification: class extends EventEmitter {
    static isSupported = () => true;
    told;
    constructor(told: Shown['told']) {
      super();
      this.told = told;
    }
    show = () => system.shown.push(this);
  },
}));

const messageId = '0b8f2c1e-5d1a-4c77-9d0e-3f6a2b9c8d7e';
const preview = { senderName: 'Ana', body: 'Lunch?', group: true, conversation: { title: 'Sales' } };
const asked = vi.fn<(url: string) => void>();
let answer: () => Response;

beforeEach(() => {
  system.shown.length = 0;
  system.badges.length = 0;
  asked.mockClear();
  answer = () => Response.json(preview);
  const fetch = async (url: string) => {
    asked(url);
    return answer();
  };
  forwardWith({ apiSession: { fetch }, deviceId: () => '', afterSwitch: () => {} });
});

/** The two lines that the person reads. */
async function linesOf(push: object): Promise<string[]> {
  await showPush(push, () => {});
  const { title = '', body = '' } = system.shown.at(-1)?.told ?? {};
  return [title, body];
}

const own = { title: 'New message', body: 'Open it', data: { messageId } };
const standard = ['New in Halvo Varno', 'Open Halvo Varno to read it.'];

// In 'too much' the emoji fills the UTF-16 units 119 and 120, so a cut at 120 would halve it; the
// title ends after 119 letters instead. An empty title is still a string and stays, while an empty
// body gives way to the standard line.
it.each([
  ['all of a message', { ...own, preview: 'full' }, ['Ana in Sales', 'Lunch?']],
  ['who wrote it', { ...own, preview: 'name' }, ['Ana in Sales', 'Open it']],
  ['nothing of it', { ...own, preview: 'none' }, ['New message', 'Open it']],
  ['news without a message', { title: '', body: '' }, ['', 'Open Halvo Varno to read it.']],
  ['too much', { title: 'a'.repeat(119) + '😀', body: 'b'.repeat(300) }, ['a'.repeat(119), 'b'.repeat(200)]],
  ['nothing', {}, standard],
  ['something else', { title: 7, body: { toString: 1 }, preview: [], data: null }, standard],
])('a push that may tell %s', async (_what, push, lines) => {
  expect(await linesOf(push)).toEqual(lines);
});

// Where the answer yields no words, for whatever reason, the push's own title and body are shown.
it.each([
  ['in a direct message', () => Response.json({ ...preview, group: false }), ['Ana', 'Lunch?']],
  ['in a nameless group', () => Response.json({ ...preview, conversation: null }), ['Ana', 'Lunch?']],
  ['by nobody', () => Response.json({ ...preview, senderName: null }), ['New message', 'Open it']],
  ['that is not there', () => Response.json(preview, { status: 404 }), ['New message', 'Open it']],
  ['behind a strange server', () => new Response('<p>'), ['New message', 'Open it']],
  [
    'out of reach',
    () => {
      throw new TypeError('Failed to fetch');
    },
    ['New message', 'Open it'],
  ],
])('a message %s', async (_where, response, lines) => {
  answer = response;
  expect(await linesOf({ ...own, preview: 'full' })).toEqual(lines);
});

// The array would read like the valid id once it is put into a string, so the type matters as well
// as the characters.
it.each(['../../../me/active-organization/././.', messageId.toUpperCase(), [messageId], undefined])(
  'the server is not asked for the message %j',
  async (id) => {
    await linesOf({ data: { messageId: id } });
    expect(asked).not.toHaveBeenCalled();
  },
);

// The path has to be a string that starts with '/app'; '//example.com/app' does not, so the click
// opens '/app'.
it.each([
  ['/app/tickets/42?from=push', '/app/tickets/42?from=push'],
  ['/settings', '/app'],
  ['https://example.com/app', '/app'],
  ['//example.com/app', '/app'],
  [['/app/tickets'], '/app'],
  [undefined, '/app'],
])('a click on a push with the address %j opens %s', async (url, path) => {
  const open = vi.fn<(path: string, organizationId?: string) => void>();
  await showPush({ url, data: { orgId: 'theirs' } }, open);
  system.shown[0]?.emit('click');
  expect(open.mock.calls).toEqual([[path, 'theirs']]);
});

it('whoever signs out while the words are fetched leaves none behind', async () => {
  // showPush drops a notification only if there was a token when it began, so one has to be held
  // first.
  await saveSession('held');
  answer = () => {
    // The token is gone as soon as saveSession returns, so there is no need to wait for its
    // promise.
    void saveSession(undefined);
    return Response.json(preview);
  };
  await showPush({ ...own, preview: 'full' }, () => {});
  expect(system.shown).toEqual([]);
});

// A count is rounded down and capped at 9999, and what is not a positive finite number becomes 0.
// A missing count leaves the badge as it is, hence no call at all.
it.each([
  [3.7, [3]],
  [-2, [0]],
  [12_000, [9999]],
  [Number.NaN, [0]],
  ['5', [0]],
  [undefined, []],
])('a push with the count %j sets the badge to %j', async (badge, badges) => {
  await showPush({ badge }, () => {});
  expect(system.badges).toEqual(badges);
});
