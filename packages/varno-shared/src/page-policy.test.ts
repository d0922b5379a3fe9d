/*
 * Checks that settings add nothing but plain origins to the page policy.
 */
import { expect, test } from 'vitest';
import { originsAmong, pagePolicy } from './page-policy.ts';

test('pages may also ask the GIF service, and no setting adds a rule of its own', () => {
  // Five entries leave one origin: the first loses its path, and nothing of the added rule, the
  // script, the relative path or the number remains.
  const connect = originsAmong([
    'https://gifs.example/api/v1',
    "https://gifs.example; script-src 'unsafe-inline'",
    'javascript:alert(1)',
    '/api',
    7,
  ]);
  expect(connect).toEqual(['https://gifs.example']);
  const policy = pagePolicy({ connect, pictures: [], frames: [] }, ['https://crm.example']);
  expect(policy).toContain("; connect-src 'self' https://gifs.example; img-src 'self' data: blob: https:; ");
  expect(policy).toMatch(/; frame-ancestors 'self' https:\/\/crm\.example$/);
});
