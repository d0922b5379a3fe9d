/*
 * Taps on notifications are played through `openPush` on a made-up iPhone whose `fetch` is
 * stubbed, and each test looks at where the app was sent or what it asked the server. The tests
 * share the state of the session module and run in order. The first needs a start at which no
 * organization has been noted, because `whenOrganizationKnown` waits only until the first one. The
 * last relies on the organization that the second noted.
 */
import { expect, test, vi } from 'vitest';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { takeNavigate } from '#web/foundation/host.ts';
import { leaveQuestion } from '../../root/may-leave.ts';
import { installPhone } from '../testing.ts';

const fetched = vi.fn(async (_address: string) => new Response('', { status: 503 }));
vi.stubGlobal('fetch', fetched);
installPhone('ios');
/**
 * Static imports would be hoisted above `installPhone`, so these two modules are loaded here, once
 * the phone is in place.
 */
const { noteOrganization } = await import('../session.ts');
const { openPush } = await import('./push.ts');

test('a tap that starts the app opens its ticket once it is known where the person works', async () => {
  const [orgId, ticketId] = [crypto.randomUUID(), crypto.randomUUID()];
  const opened = openPush({ varno: { kind: 'assigned', orgId, ticketId } });
  // Gives `openPush` time to get as far as it can without an organization; a path that was asked
  // for too early would show up in the next line.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(takeNavigate()).toBeNull();
  noteOrganization(orgId);
  await opened;
  expect(takeNavigate()).toBe(`/app/tickets/${ticketId}`);
});

test('a tap that leads to another organization asks first whoever would lose something here', async () => {
  noteOrganization(crypto.randomUUID());
  const upload = {};
  askBeforeLeaving(upload, true);
  fetched.mockClear();
  // With a `notificationId`, going on would also mark it as read, so no fetch at all shows that
  // the refusal came before both requests.
  const [orgId, notificationId] = [crypto.randomUUID(), crypto.randomUUID()];
  const opened = openPush({ varno: { kind: 'assigned', orgId, notificationId } });
  await vi.waitFor(() => expect(leaveQuestion.get()).not.toBeNull());
  leaveQuestion.get()?.answer(false);
  await opened;
  expect(fetched).not.toHaveBeenCalled();
  askBeforeLeaving(upload, false);
});

test.each([true, false])(
  'a page that holds something for another organization stays; switched: %s',
  async (isSwitched) => {
    // Stands in for the page's own `replace`, so that leaving for good would be counted instead of
    // loading another page.
    const replace = vi.fn<(address: string) => void>();
    vi.stubGlobal('location', { origin: 'https://localhost', hostname: 'localhost', search: '', replace });
    const follow = vi.fn<(event: Event) => void>();
    addEventListener('varno:org-switched', follow, { once: true });
    fetched.mockResolvedValue(new Response('{}', { status: isSwitched ? 200 : 503 }));
    askBeforeLeaving('a file', true, 'ann at the florist');
    await openPush({
      varno: { kind: 'assigned', orgId: crypto.randomUUID(), ticketId: crypto.randomUUID() },
    });
    askBeforeLeaving('a file', false);
    expect([follow.mock.calls.length, replace.mock.calls.length]).toEqual([isSwitched ? 1 : 0, 0]);
  },
);
