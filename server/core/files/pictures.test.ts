import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { asJpeg, shownPicture } from './pictures.ts';

vi.mock('node:child_process', async (original) => {
  const real = await original<typeof import('node:child_process')>();
  return { ...real, fork: vi.fn(real.fork) };
});

test('what a picture does to the process that draws it is no matter for the server, nor for other pictures', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varno-pictures-'));
  const path = join(folder, 'photo.png');
  await sharp({ create: { width: 900, height: 600, channels: 3, background: 'teal' } }).toFile(path);

  const drawing = [shownPicture(path, 480), asJpeg(path)];
  const painter = vi.mocked(fork).mock.results[0]?.value as ChildProcess;
  painter.kill('SIGKILL');
  await once(painter, 'exit');
  const [shown, jpeg] = await Promise.all(drawing);
  expect(shown).toMatchObject({ kind: 'webp' });
  expect(await sharp(jpeg as Uint8Array).metadata()).toMatchObject({ format: 'jpeg', width: 900 });

  writeFileSync(path, 'no picture');
  await expect(asJpeg(path)).rejects.toMatchObject({ code: 'not_a_picture' });
  rmSync(folder, { recursive: true });
});
