import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { asJpeg, shownPicture } from './pictures.ts';

const folder = mkdtempSync(join(tmpdir(), 'varno-pictures-'));
afterAll(() => rmSync(folder, { recursive: true }));

vi.mock('node:child_process', async (original) => {
  const real = await original<typeof import('node:child_process')>();
  return { ...real, fork: vi.fn(real.fork) };
});

test('what a picture does to the process that draws it is no matter for the server, nor for other pictures', async () => {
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
});

test('photos as phones take them are shown, and what moves is drawn where it holds up no photo', async () => {
  const create = { channels: 3, background: 'teal' } as const;
  // Some phones write into all their photos that these come in finer and finer steps, which they do not.
  const faulty = await sharp({ create: { width: 90, height: 60, ...create } })
    .jpeg()
    .toBuffer();
  const SCAN = Buffer.from('ffda000c03010002110311003f00', 'hex');
  faulty[faulty.indexOf(SCAN) + SCAN.length - 2] = 0;
  const panorama = await sharp({ create: { width: 12_000, height: 4500, ...create } })
    .jpeg()
    .toBuffer();
  const draw = (name: string, picture: Uint8Array) => {
    writeFileSync(join(folder, name), picture);
    return shownPicture(join(folder, name), 480);
  };
  expect(await draw('faulty.jpg', faulty)).toMatchObject({ kind: 'jpeg' });
  const processes = vi.mocked(fork).mock.calls.length;
  expect(await draw('panorama.jpg', panorama)).toMatchObject({ kind: 'jpeg' });
  const frames = ['red', 'teal'].map((background) =>
    sharp({ create: { width: 9, height: 9, channels: 3, background } })
      .png()
      .toBuffer(),
  );
  const moving = sharp(await Promise.all(frames), { join: { animated: true } });
  const shown = await draw('moving.gif', await moving.gif().toBuffer());
  expect(await sharp(shown?.content).metadata()).toMatchObject({ format: 'webp', pages: 2 });
  expect(vi.mocked(fork).mock.calls.length).toBe(processes + 1);
});
