import { expect, test, vi } from 'vitest';
import { takeNavigate } from '#web/foundation/host.ts';
import { installPhone } from '../testing.ts';

vi.stubGlobal('fetch', async () => new Response('', { status: 503 }));
installPhone('ios');
const { noteOrganization } = await import('../session.ts');
const { openPush } = await import('./push.ts');

test('a tap that starts the app opens its ticket once it is known where the person works', async () => {
  const [orgId, ticketId] = [crypto.randomUUID(), crypto.randomUUID()];
  const opened = openPush({ varno: { kind: 'assigned', orgId, ticketId } });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(takeNavigate()).toBeNull();
  noteOrganization(orgId);
  await opened;
  expect(takeNavigate()).toBe(`/app/tickets/${ticketId}`);
});
