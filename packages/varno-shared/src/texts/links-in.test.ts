/*
 * Runs one chat text with plain, repeated, emphasised and code addresses through linksIn, and
 * expects each drawn link once, in order of first appearance.
 */
import { expect, test } from 'vitest';
import { linksIn } from './links-in.ts';

test('finds the links that pages draw, and none in code', () => {
  const text = [
    'See https://a.example/x?y=1, www.b.example and *https://c.example*.',
    '- https://a.example/x?y=1',
    '`https://code.example` javascript:alert(1) ftp://files.example',
    '```\nhttps://block.example\n```',
  ].join('\n');
  expect(linksIn(text)).toEqual(['https://a.example/x?y=1', 'https://www.b.example', 'https://c.example']);
});
