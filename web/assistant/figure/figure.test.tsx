/*
 * Checks the rules of the figure that are easy to break unseen: the limits of the working hours,
 * the choice of outfits, which one of several figures acts, and which glasses are drawn. Times and
 * random numbers are fixed wherever a result depends on them. Drawings are compared as markup, not
 * as pictures.
 */
import { act, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { cheerMascot } from '../public/cheer.ts';
import { useFigureAct } from './acts.ts';
import { isAfterHours } from './mood.ts';
import { lockedHats, plainOutfit, seasonOutfit, surpriseOutfit } from './outfits.ts';
import { SibboFigure } from './sibbo-figure.tsx';

// A fake clock or a kept entry would otherwise reach into the next test.
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

/**
 * Each render has a container of its own, so two drawings in one test can be compared whole.
 */
const drawn = (figure: Parameters<typeof SibboFigure>[0]) =>
  render(<SibboFigure {...figure} />).container.innerHTML;

// Without hours the day runs from 06:00 to 20:00. The start belongs to it and the end does not:
// 06:00 is within, 20:00 is after. With hours the weekday counts too, so Saturday noon is outside.
test.each([
  ['2027-01-01T19:59', null, false],
  ['2027-01-01T20:00', null, true],
  ['2027-01-01T05:59', null, true],
  ['2027-01-01T06:00', null, false],
  // A Saturday, and a Monday.
  ['2027-01-02T12:00', 'week', true],
  ['2027-01-04T16:59', 'week', false],
  ['2027-01-04T17:00', 'week', true],
])('at %s, with hours of %s, it is after hours: %s', (time, which, after) => {
  const hours = which === null ? null : { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' };
  // The Z and the zone UTC make the outcome the same on every machine.
  expect(isAfterHours({ hours, timeZone: 'UTC' }, new Date(`${time}Z`))).toBe(after);
  // A zone that this device does not know.
  expect(() => isAfterHours({ hours, timeZone: 'Mars/Base' }, new Date())).not.toThrow();
});

test('the season dresses it, and a surprise is always another outfit, without what nobody has earned', () => {
  expect(seasonOutfit(new Date(2027, 1, 14))).toEqual({ hat: 'hearts', glasses: 'heart', extra: 'bowtie' });
  expect(seasonOutfit(new Date(2027, 1, 15))).toEqual({ hat: 'hearts', glasses: 'heart', extra: 'none' });
  // A random 0 draws the plain outfit on every try, so this reaches the fallback, which moves one
  // hat on, from none to santa.
  expect(surpriseOutfit(plainOutfit, () => 0)).toEqual({ ...plainOutfit, hat: 'santa' });
  // 0.999 picks the end of each list, where a locked hat would turn up if it were drawn from.
  const last = surpriseOutfit(plainOutfit, () => 0.999);
  expect(lockedHats).not.toContain(last.hat);
});

test('one figure stretches on a new day, one spins after a cheer, and none in a call', () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 4, 9) });
  const acts: Record<string, string | null> = {};
  function Figure({ name, inCall = false }: { name: string; inCall?: boolean }) {
    acts[name] = useFigureAct('ann', inCall);
    return null;
  }
  // The figure in a call is mounted first, yet it must not take the act away from the next one.
  render(
    <>
      <Figure name="calling" inCall />
      <Figure name="first" />
      <Figure name="second" />
    </>,
  );
  expect(acts).toEqual({ calling: null, first: 'stretch', second: null });
  act(() => void vi.advanceTimersByTime(2600));
  act(cheerMascot);
  expect(acts).toEqual({ calling: null, first: 'spin', second: null });
  act(() => void vi.advanceTimersByTime(1200));
  expect(acts).toEqual({ calling: null, first: null, second: null });
});

test('the face that reckons takes its sunglasses off', () => {
  const outfit = { ...plainOutfit, glasses: 'sun' } as const;
  expect(drawn({ face: 'numbers', outfit })).toBe(drawn({ face: 'numbers' }));
  // Shows that sunglasses do change another face, without which the line above would prove little.
  expect(drawn({ outfit })).not.toBe(drawn({}));
});
