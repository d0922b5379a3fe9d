/*
 * Checks the rules for kept media: which files survive pruning, what a converted copy is called,
 * and how much playing is enough.
 */
import { expect, test } from 'vitest';
import { parseFileViewUrl, playUrl } from './file-addresses.ts';
import { keptExtension, playedEnough, pruneKeptMedia } from './kept-media.ts';

const MB = 1024 * 1024;

test('the newest files that fit are kept, and nothing older beside them', () => {
  // From the newest down, `new.mp4` fits the 1024 MB cap and `middle.mp4` brings the total to 1100
  // MB, which ends the run. `old.mp4` goes too, although 600 + 100 MB would fit. `newest.part`
  // goes for its ending.
  const files = [
    { name: 'old.mp4', size: 100 * MB, modified: 1 },
    { name: 'new.mp4', size: 600 * MB, modified: 3 },
    { name: 'newest.part', size: MB, modified: 4 },
    { name: 'middle.mp4', size: 500 * MB, modified: 2 },
  ];
  const names = (some: typeof files) => some.map(({ name }) => name);
  const { keep, drop } = pruneKeptMedia(files);
  expect([names(keep), names(drop)]).toEqual([['new.mp4'], ['old.mp4', 'newest.part', 'middle.mp4']]);
});

test('a converted copy is kept beside the original', () => {
  const id = crypto.randomUUID();
  const play = { status: 'ready', converted: true, poster: false } as const;
  expect(parseFileViewUrl(playUrl({ id, play }))).toEqual({ id, name: `${id}-c`, converted: true });
  expect(parseFileViewUrl(playUrl({ id }))).toEqual({ id, name: id, converted: false });
  expect(parseFileViewUrl(`/api/v1/files/${id}?thumb=1`)).toBeUndefined();
  expect([keptExtension('mkv', true), keptExtension('ogg', false), keptExtension('mkv', false)]).toEqual([
    'mp4',
    'ogg',
    undefined,
  ]);
});

// Half the duration is the limit: 5 of 10 seconds pass, 4 do not. With an infinite or unknown
// duration, only having ended counts.
test.each([
  [5, 10, false, true],
  [4, 10, false, false],
  [0, Number.POSITIVE_INFINITY, false, false],
  [0, Number.NaN, true, true],
])('%i of %i seconds (ended: %s) are enough: %s', (position, duration, ended, enough) => {
  expect(playedEnough(position, duration, ended)).toBe(enough);
});
