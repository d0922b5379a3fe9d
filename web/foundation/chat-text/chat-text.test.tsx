/*
 * Renders whole messages and checks the resulting elements, from tables, code and mentions to
 * links for contacts and the direction of phone numbers. The tests with contact buttons switch a
 * setting that outlives a single render, so they turn it on again at their end for whatever runs
 * next.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { setContactButtons } from '../contact/choices.ts';
import { ChatText } from './chat-text.tsx';

/**
 * The shorter name stands before the longer one that begins with it, so the tests depend on the
 * component's own sorting. The empty name must match nothing.
 */
const mentions = [{ name: 'Ben' }, { name: 'Ben Marlow' }, { name: '' }];

test('a message shows its table, code, names and a number that can be called', () => {
  const text = [
    '@Ben Marlow and @Benjamin: call **(415) 555-2671 x 12**, not @Rosa',
    '| Valve | Price |',
    '|-------|------:|',
    '| `1/2"` | 12 |',
    '| *3/4"* |',
    '```',
    'npm start <b>',
    '```',
  ].join('\n');
  const { container } = render(<ChatText text={text} mentions={mentions} />);
  const texts = (selector: string) =>
    [...container.querySelectorAll(selector)].map(({ textContent }) => textContent);

  expect(texts('p > span')).toEqual(['@Ben Marlow', '@Ben']);
  expect(texts('strong')).toEqual(['(415) 555-2671 x 12', '3/4"']);
  // The number is found inside bold text, and its extension "x 12" follows a comma in the address.
  expect(screen.getByRole('link', { name: 'Call (415) 555-2671 x 12' }).getAttribute('href')).toBe(
    'tel:+14155552671,12',
  );
  expect(screen.getByRole('region', { name: 'Table' }).tabIndex).toBe(0);
  // The last row has one cell under two headings, so an empty cell fills it up.
  expect(texts('th, td')).toEqual(['Valve', 'Price', '1/2"', '12', '3/4"', '']);
  expect(screen.getByRole('cell', { name: '12' }).style.textAlign).toBe('right');
  expect(texts('code, pre')).toEqual(['1/2"', 'npm start <b>']);
});

test('without contact buttons only full addresses are links', () => {
  const text = 'www.a.example ben@a.example 415-555-2671 https://a.example';
  const { container } = render(<ChatText text={text} mentions={[]} />);
  expect(screen.getAllByRole('link')).toHaveLength(5);
  // The props stay the same here, so this also shows that the setting reaches a message already
  // drawn, despite `memo`.
  act(() => setContactButtons(false));
  expect(screen.getAllByRole('link').map(({ textContent }) => textContent)).toEqual(['https://a.example']);
  expect(container.textContent).toBe(text);
  act(() => setContactButtons(true));
});

test('a phone number among Arabic words keeps its order, with and without contact buttons', () => {
  const text = 'اتصل على +44 20 7946 0018 أو 020 7946 0018 يا @Ben بين 5 و 10 20 30';
  const { container } = render(<ChatText text={text} mentions={mentions} />);
  const numbers = () => [...container.querySelectorAll('[dir=ltr]')].map(({ textContent }) => textContent);
  const inOrder = ['+44 20 7946 0018', '020 7946 0018'];
  // "10 20 30" is missing from the list: these digits are not taken for a phone number.
  expect(numbers()).toEqual(inOrder);
  act(() => setContactButtons(false));
  expect(numbers()).toEqual(inOrder);
  expect(container.textContent).toBe(text);
  act(() => setContactButtons(true));
});
