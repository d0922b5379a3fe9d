/*
 * Runs the queue of copies with makers whose `make` is a plain function, so a test decides itself
 * when a file is done. Files are asked for inside of `write`, `startMaking` begins the work, and
 * `makingSettled` waits until nothing is underway. Makers stay registered from one test to the
 * next, so each has a name of its own, and each test stops what it started.
 */
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '../public/records.ts';
import { askForCopy, copyMaker, makingSettled, makingState, startMaking } from './making.ts';

const server = openTestServer();

const newFile = async (organizationId: string) =>
  (await addFile([Buffer.from('film')], { organizationId, name: 'a.txt', uploadedById: null })).id;

test('what takes longer than the server runs is made in the end', async () => {
  let isQuick = false;
  const maker = copyMaker({
    name: 'test',
    program: 'sh',
    without: '',
    make: (_, signal) =>
      new Promise((resolve, reject) => {
        if (isQuick) resolve();
        signal.addEventListener('abort', () => reject(new Error('ended')));
      }),
  });
  const id = await newFile(server.organization());
  write(() => askForCopy(maker, id));
  // Five starts are more than the three tries after which a file is given up. Each is stopped
  // while its try is still being noted, and the abort sets the count back to 0, so the file stays
  // waiting.
  for (let start = 1; start <= 5; start += 1) {
    const stop = startMaking();
    stop();
    await makingSettled();
  }
  expect(makingState(maker, id)).toBe('waiting');
  isQuick = true;
  const stop = startMaking();
  await makingSettled();
  stop();
  expect(makingState(maker, id)).toBe('ready');
});

test('nobody waits for all the films of another organization', async () => {
  const made: string[] = [];
  const busy = server.organization();
  const ends: (() => void)[] = [];
  const maker = copyMaker({
    name: 'turns',
    program: 'sh',
    without: '',
    make: async ({ id, organizationId }) => {
      made.push(id);
      if (organizationId === busy) await new Promise<void>((resolve) => ends.push(resolve));
    },
  });
  const films = [await newFile(busy), await newFile(busy)];
  const others = await Promise.all([1, 2, 3].map(() => newFile(server.organization())));
  write(() => {
    for (const id of [...films, ...others]) askForCopy(maker, id);
  });
  const stop = startMaking();
  // Four of five: one film of the busy organization holds one of the three places, and its second
  // may not begin beside it. The others pass through the places left.
  await expect.poll(() => made.length).toBe(4);
  expect(made).toEqual(expect.arrayContaining(others));
  ends[0]?.();
  await expect.poll(() => made.toSorted()).toEqual([...films, ...others].toSorted());
  ends[1]?.();
  await makingSettled();
  stop();
});

test('what takes long holds up nothing else, also of the same organization', async () => {
  const begun: string[] = [];
  const ends: (() => void)[] = [];
  const endless: string[] = [];
  const maker = copyMaker({
    name: 'endless',
    quickMs: 100,
    make: async ({ id }, signal) => {
      begun.push(id);
      if (!endless.includes(id)) return;
      await new Promise<void>((resolve, reject) => {
        ends.push(resolve);
        signal.addEventListener('abort', () => reject(new Error('ended')));
      });
    },
  });
  const organization = server.organization();
  endless.push(await newFile(organization), await newFile(organization));
  write(() => {
    for (const id of endless) askForCopy(maker, id);
  });
  const stop = startMaking();
  const letter = await newFile(organization);
  write(() => askForCopy(maker, letter));
  // After 100 ms the first file moves to the slow place and the second begins. After 100 more the
  // second finds that place taken and is aborted, which lets the letter in.
  await expect.poll(() => makingState(maker, letter)).toBe('ready');
  const [one = '', other = ''] = begun;
  ends[0]?.();
  // The other one was stopped for the letter, and is made now.
  await expect.poll(() => begun).toEqual([one, other, letter, other]);
  // `ends[1]` belongs to the run that was aborted; the second run of the same file added this one.
  ends[2]?.();
  await makingSettled();
  stop();
  expect([one, other].map((id) => makingState(maker, id))).toEqual(['ready', 'ready']);
});

test('what no program can make yet goes on waiting for one, and nobody else is kept from theirs', async () => {
  const made: string[] = [];
  const makerWith = (name: string, program: string) =>
    copyMaker({
      name,
      program,
      inGoodTime: () => sql`true`,
      make: ({ id }) => {
        made.push(id);
        return Promise.resolve();
      },
    });
  const [able, unable] = [makerWith('able', 'sh'), makerWith('unable', 'no-such-program')];
  const id = await newFile(server.organization());
  write(() => {
    askForCopy(able, id);
    askForCopy(unable, id);
  });
  const stop = startMaking();
  await expect
    .poll(() => {
      // The first look would come after a minute, but a moved clock brings it at once. It is moved
      // at each poll, since looking begins only when the program has been found.
      moveClock(1);
      return makingState(able, id);
    })
    .toBe('ready');
  await makingSettled();
  stop();
  // Both makers write to this list, so a single entry shows that `unable` made nothing.
  expect(made).toEqual([id]);
  expect(makingState(unable, id)).toBe('waiting');
});
