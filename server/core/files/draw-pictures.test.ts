/*
 * Asks `shownPicture` for one small PNG six times at once and counts how many of sharp's
 * `toBuffer` calls overlap.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import sharp, { type OutputInfo, type Sharp } from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { shownPicture } from './draw-pictures.ts';

const folder = mkdtempSync(join(tmpdir(), 'varno-pictures-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('however many pictures come, only two at a time take up memory', async () => {
  const path = join(folder, 'small.png');
  await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toFile(path);
  let [now, most] = [0, 0];
  const drawing = vi.spyOn(sharp.prototype as Sharp, 'toBuffer').mockImplementation(async () => {
    now += 1;
    most = Math.max(most, now);
    // Without this wait each call would count up and down in one go, and `most` would stay at 1.
    await setTimeout(30);
    now -= 1;
    return { data: Buffer.alloc(0), info: {} as OutputInfo };
  });
  await Promise.all(Array.from({ length: 6 }, () => shownPicture(path, 480)));
  drawing.mockRestore();
  // Exactly 2: this also fails when the drawings run one by one.
  expect(most).toBe(2);
});
