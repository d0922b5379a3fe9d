import { expect, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '../public/records.ts';
import { askForCopy, copyMaker, makingSettled, makingState, startMaking } from './making.ts';

const server = openTestServer();

test('what takes longer than the server runs is made in the end', async () => {
  let isQuick = false;
  const maker = copyMaker({
    name: 'test' as 'film',
    program: 'sh',
    without: '',
    make: (_, signal) =>
      new Promise((resolve, reject) => {
        if (isQuick) resolve();
        signal.addEventListener('abort', () => reject(new Error('ended')));
      }),
  });
  const organizationId = server.organization();
  const { id } = await addFile([Buffer.from('film')], { organizationId, name: 'a.txt', uploadedById: null });
  write(() => askForCopy(maker, id));
  for (let start = 1; start <= 5; start += 1) {
    const stop = startMaking();
    stop();
    // oxlint-disable-next-line no-await-in-loop -- one start after the other
    await makingSettled();
  }
  expect(makingState(maker, id)).toBe('waiting');
  isQuick = true;
  const stop = startMaking();
  await makingSettled();
  stop();
  expect(makingState(maker, id)).toBe('ready');
});
