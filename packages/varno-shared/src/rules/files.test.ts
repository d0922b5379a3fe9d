/*
 * The size header must lie between 1 and 104857600 bytes, which is 100 × 1024 × 1024; an empty
 * file is refused.
 */
import { expect, test } from 'vitest';
import { fileArrivalHeaders } from './files.ts';

test('takes a file of 100 MiB and not one byte more', () => {
  const headers = { 'x-file-name': 'film.mp4', 'x-piece-sha256': 'a'.repeat(64) };
  const fits = (size: string) => fileArrivalHeaders.safeParse({ ...headers, 'x-file-size': size }).success;
  expect([fits('104857600'), fits('104857601'), fits('0')]).toEqual([true, false, false]);
});
