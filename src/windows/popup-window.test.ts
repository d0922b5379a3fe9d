/*
 * Tests the pure functions that stand between a page and the popup window: checking cards and
 * preferences, merging new cards into known ones, and computing the window's bounds. No window is
 * opened; small helpers make numbered cards and reduce results to their ids, so that each case
 * shows which cards stay and in which order.
 */
import { expect, test } from 'vitest';
import { checkCards, checkPrefs, mergeCards, popupBounds } from './popup-window.ts';

const card = (notificationId: string, more = {}) => ({ notificationId, url: '/app', ...more });
/**
 * Both ends count: cards(4, 12) gives the nine cards n4 to n12.
 */
const cards = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, at) => card(`n${from + at}`));
const ids = (list: readonly { notificationId: string }[]) => list.map(({ notificationId }) => notificationId);

test('what a page hands over is checked, and never large', () => {
  expect(checkCards(cards(1, 12))).toHaveLength(10);
  // Each entry breaks one rule: no object, an id with a space, an empty id, no url, a path outside
  // /app.
  const wrong = [null, 'x', card('a b'), card(''), { notificationId: 'x' }, card('x', { url: '/settings' })];
  // This url has 4 + 500 = 504 characters, over the limit of 500.
  expect(checkCards([...wrong, card('x', { url: `/app${'x'.repeat(500)}` })])).toEqual([]);
  expect(checkCards({ length: 1 })).toEqual([]);
  // The card is depth 0, so `three` lies at depth 3 and becomes null, while the text beside it is
  // a string and stays. A function becomes null too.
  const deep = {
    text: 'x'.repeat(3000),
    one: { two: { text: 'told', three: { text: 'gone' } } },
    run: () => {},
  };
  expect(checkCards([card('x', deep)])).toEqual([
    card('x', { text: 'x'.repeat(2000), one: { two: { text: 'told', three: null } }, run: null }),
  ]);
  const prefs = { corner: 'center', size: 'huge', staySec: 15 };
  expect(checkPrefs(prefs)).toEqual({
    corner: 'bottom-right',
    size: 'compact',
    staySec: 10,
    fullScreen: true,
  });
  // 0 is one of the allowed values, and must not be mistaken for a missing one.
  expect(checkPrefs({ staySec: 0, fullScreen: false })).toMatchObject({ staySec: 0, fullScreen: false });
});

test('newer cards push the oldest away, but none in which somebody writes', () => {
  const full = cards(1, 10);
  // A known id keeps its place in the Map, so the count stays at 10 and nothing goes.
  expect(ids(mergeCards(full, [card('n3', { text: 'new' })], []))).toEqual(ids(full));
  expect(ids(mergeCards(full, [card('n11')], []))).toEqual(ids(cards(2, 11)));
  // Twelve cards are two too many. n1 is held, so n2 and n3 go instead.
  expect(ids(mergeCards(full, cards(11, 12), ['n1']))).toEqual(['n1', ...ids(cards(4, 12))]);
});

test('the window stands in its corner of the screen’s free area', () => {
  const area = { x: 0, y: 0, width: 1920, height: 1040 };
  // y is 1040 - 300 - 4 = 736.
  expect(popupBounds(area, { corner: 'bottom-left', size: 'compact' }, 300)).toEqual({
    x: 0,
    y: 736,
    width: 412,
    height: 300,
  });
  const second = { ...area, x: 1920, y: 25 };
  // x is 1920 + 1920 - 472 = 3368, and y is 25 + 4 = 29.
  expect(popupBounds(second, { corner: 'top-right', size: 'roomy' }, 300)).toMatchObject({ x: 3368, y: 29 });
});
