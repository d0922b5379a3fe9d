import { open } from 'node:fs/promises';
import { inThread } from '../thread.ts';

type Pixels = { width: number; height: number; data: Uint8Array };

const BRANDS = ['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1'];
const PATIENCE_MS = 30_000;

/** Photos as iPhones take them. */
export async function isHeic(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(12), 0, 12, 0);
    return buffer.toString('latin1', 4, 8) === 'ftyp' && BRANDS.includes(buffer.toString('latin1', 8, 12));
  } finally {
    await file.close();
  }
}

/** Upright. Fails when the file holds no photo, or a larger one. */
export const readHeic = (path: string, mostPixels: number): Promise<Pixels> =>
  inThread(
    new URL('heic-worker.ts', import.meta.url),
    { path, mostPixels },
    AbortSignal.timeout(PATIENCE_MS),
  );
