/*
 * Checks what the form does when a task sent again turns out to have arrived the first time. The
 * stubbed server answers under the first key with the task as it stands by now, and the count of
 * different keys shows whether the form made a second task of it. Only a task that the writer has
 * completed since leads to a new one.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { Task } from '#shared/records/tasks.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import type { NewTask } from '../public/queries.ts';
import { TaskAddForm } from './task-add-form.tsx';
import { writeAgain } from './unsent-task.ts';

const me = { membership: { id: 'ann', permissions: [] } } as unknown as Me;
/**
 * `first-key` is the key under which the server already has this task.
 */
const tea = { title: 'Buy tea', steps: [], client: null, clientKey: 'first-key', insteadOf: [] };

test.each<[what: string, who: string, status: Task['status'], keys: number]>([
  ['one that its writer has ticked since is followed by another', 'ann', 'done', 2],
  ['one that is still open is that task', 'ann', 'open', 1],
  ['one that a colleague has done is done', 'ben', 'done', 1],
])('the words of a task that had arrived, added again: %s', async (_, assigneeId, status, keys) => {
  // A set keeps the order of arrival and counts a key sent twice once, so its size is the number
  // of tasks asked for.
  const sent = new Set<string>();
  vi.stubGlobal('fetch', async (_path: string, { method, body }: { method: string; body: string }) => {
    // Reads get an empty list; only the writes matter here.
    if (method === 'GET') return Response.json({ data: [] });
    const { clientKey } = JSON.parse(body) as NewTask;
    sent.add(clientKey);
    const assignee = { membershipId: assigneeId, name: '' };
    // Any key other than the first stands for a new task, which is open. The status of the row
    // therefore applies to the earlier one alone.
    return Response.json({ id: clientKey, assignee, status: clientKey === 'first-key' ? status : 'open' });
  });
  // Comes before `render`, so that the form finds the task when it appears and the button can be
  // pressed without typing.
  writeAgain('ann', { ...tea, assigneeId });
  const done = vi.fn<() => void>();
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MeProvider me={me} refresh={async () => {}}>
        <TaskAddForm hasClients={false} takesFocus={false} onDone={done} />
      </MeProvider>
    </QueryClientProvider>,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Add task' }));
  await waitFor(() => expect(done).toHaveBeenCalledOnce());
  // The old key has to go first: its answer is what tells whether another is needed.
  expect([[...sent][0], sent.size]).toEqual(['first-key', keys]);
  // The next row writes the same task for the same person, so nothing of this one may remain.
  wipeDevice();
});
