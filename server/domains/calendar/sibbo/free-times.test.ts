/*
 * Checks freeTimes with fixed days and moments, so the results do not depend on when the tests
 * run. The cases cover the hours of a day, what is busy, how the times are shared out among days,
 * and clocks that differ from each other. Expected moments are written in UTC.
 */
import { expect, test } from 'vitest';
import { freeTimes } from './free-times.ts';

const hours = { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' };
const at = (time: string) => Date.parse(time);
/** A Thursday and the Monday after it; in between the clocks of London change. */
const week = {
  from: '2027-03-25',
  to: '2027-03-29',
  timeZone: 'Europe/London',
  hours,
  minutes: 60,
  most: 12,
};

// Two days have room, so each may give six. Thursday has three and gives them all; 14:30 still
// fits, as it ends just when the busy time begins. Monday has eight whole hours, of which six are
// spread from first to last.
test('free times lie within the hours of each day, from morning to evening, and not in the past', () => {
  const found = freeTimes({
    ...week,
    after: at('2027-03-25T13:10:00Z'),
    busy: [
      { start: at('2027-03-25T15:30:00Z'), end: at('2027-03-25T18:00:00Z') },
      // All of Friday.
      { start: at('2027-03-26T00:00:00Z'), end: at('2027-03-27T00:00:00Z') },
    ],
  }).map(({ start }) => new Date(start).toISOString().slice(5, 16));
  expect(found).toEqual([
    '03-25T13:30',
    '03-25T14:00',
    '03-25T14:30',
    // Nine o'clock there, since summer time began.
    '03-29T08:00',
    '03-29T09:00',
    '03-29T11:00',
    '03-29T12:00',
    '03-29T14:00',
    '03-29T15:00',
  ]);
});

// Twelve times over five working days make two each, and the two left over go to Monday and
// Tuesday.
test('each day of a week has some of the times', () => {
  const found = freeTimes({
    ...week,
    from: '2027-04-05',
    to: '2027-04-11',
    after: 0,
    busy: [],
  }).map(({ start }) => new Date(start).getUTCDate());
  expect(found).toEqual([5, 5, 5, 6, 6, 6, 7, 7, 8, 8, 9, 9]);
});

test('nothing is free that is longer than the day', () => {
  expect(freeTimes({ ...week, minutes: 240, hours: { ...hours, end: '12:00' }, after: 0, busy: [] })).toEqual(
    [],
  );
});

// Sydney's 30 March runs from 13:00 to 13:00 in UTC, across two working days of London.
test('the organization’s hours are by its own clocks, and the days by those of whoever asks', () => {
  const inSydney = { ...week, from: '2027-03-30', to: '2027-03-30', timeZone: 'Australia/Sydney' };
  const found = freeTimes({ ...inSydney, hoursIn: 'Europe/London', after: 0, busy: [], most: 99 });
  // Until midnight there, and from midnight on what London has left of the day before.
  expect(found.map(({ start }) => new Date(start).toISOString().slice(5, 16))).toEqual([
    '03-29T13:00',
    '03-29T13:30',
    '03-29T14:00',
    '03-29T14:30',
    '03-29T15:00',
    '03-30T08:00',
    '03-30T08:30',
    '03-30T09:00',
    '03-30T09:30',
    '03-30T10:00',
    '03-30T10:30',
    '03-30T11:00',
    '03-30T11:30',
    '03-30T12:00',
  ]);
});
