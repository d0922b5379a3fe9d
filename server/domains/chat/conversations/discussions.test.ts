/*
 * Follows one file from a ticket's discussion through the ticket's deletion to the end of the time
 * it is kept. Background jobs run throughout, and the clock is moved by hand.
 */
import { expect, test, vi } from 'vitest';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { addFile, fileInfos } from '#server/domains/files/public/records.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Conversation } from '#shared/records/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { say } from '../public/testing.ts';

const server = openTestServer();

test('what was said about a ticket goes with it for good, and so do its files', async () => {
  const stop = jobs.start?.();
  const ann = server.join(server.organization(), 'Ann');
  const { organizationId, membershipId: uploadedById } = ann;
  const ticket = `/tickets/${makeTicket(organizationId)}`;
  // Asking for the discussion also creates it, which gives the id to post to.
  const { id } = (await ann.ask<Conversation>('GET', `${ticket}/discussion`)).body;
  const plan = await addFile([new TextEncoder().encode('The plan')], {
    organizationId,
    name: 'plan.txt',
    uploadedById,
  });
  expect((await say(ann, id, 'See the plan', { fileIds: [plan.id] })).status).toBe(200);
  await ann.ask('DELETE', ticket);
  // Deleting the ticket does not yet take the file.
  expect(fileInfos([plan.id]).size).toBe(1);
  // One day beyond the limit, so that the ticket is surely due.
  passTime((DELETED_DAYS + 1) * DAY_MS);
  // The erasing happens in a job that nothing here awaits, hence the polling.
  await vi.waitFor(() => expect(fileInfos([plan.id]).size).toBe(0));
  expect((await ann.ask('GET', `/chat/conversations/${id}/messages`)).status).toBe(404);
  stop?.();
});
