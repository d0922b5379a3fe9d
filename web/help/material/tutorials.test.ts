/*
 * Checks the search, the rounding of minutes and the list of watched videos, the last against real
 * localStorage, which is cleared before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { filterTutorials } from './filter-tutorials.ts';
import { videoMinutes } from './video-card.tsx';
import { watchedVideos } from './watched-videos.ts';

const video = (id: string, title: string) => ({ id, title, seconds: 10, poster: '', src: '', captions: '' });
const series = [
  { id: 'mail', title: 'Customers', videos: [video('a', 'Answer an email'), video('b', 'Snooze')] },
  { id: 'chat', title: 'Team chat', videos: [video('c', 'Threads')] },
];
/**
 * Flattens each series to its id followed by its video ids, so one comparison covers both what was
 * found and its order.
 */
const found = (query: string) =>
  filterTutorials(series, query).map(({ id, videos }) => [id, ...videos.map((one) => one.id)]);

test('a search finds videos by their titles, and whole series by theirs', () => {
  expect(found(' ')).toEqual([
    ['mail', 'a', 'b'],
    ['chat', 'c'],
  ]);
  // Neither video title contains the word; both come because the series title does.
  expect(found('CUSTOM')).toEqual([['mail', 'a', 'b']]);
  expect(found('threads ')).toEqual([['chat', 'c']]);
  expect(found('nothing')).toEqual([]);
});

test('minutes are whole ones, and at least one', () => {
  // 89 seconds is 1.48 minutes and rounds to 1, 90 is 1.5 and rounds to 2, and 10 rounds to 0 but
  // is raised to 1.
  expect([10, 89, 90, 150].map(videoMinutes)).toEqual([1, 1, 2, 3]);
});

beforeEach(() => localStorage.clear());

test.each(['', '{', '"a"', 'null', '[1, null]'])('a list that is none begins anew: %s', (text) => {
  localStorage.setItem('halvovarno-tutorials:watched', text);
  expect(watchedVideos.has('a')).toBe(false);
  expect([watchedVideos.mark('a'), watchedVideos.mark('a')]).toEqual([true, false]);
  expect(localStorage.getItem('halvovarno-tutorials:watched')).toBe('["a"]');
});
