/*
 * Checks the naming rules, the byte layout of an archive and the phone's way of saving. The
 * archive is read back at fixed offsets, so a change to a header's length in `writeZip` shows
 * here.
 */
import { expect, test, vi } from 'vitest';
import type { FileInfo } from '#shared/records/files.ts';
import { safeFileName, uniqueFileNames } from '#shared/texts/file-names.ts';
import type { NativeHost } from '#web/foundation/host/phone-host.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { saveAll } from './save-all.ts';
import { crc32, dosDateTime, writeZip } from './write-zip.ts';

test('names are different from each other and from what the folder has, on every system', () => {
  // Case is ignored when names are compared: the third photo gets 3 because `Photo (2).JPG` holds
  // 2.
  expect(uniqueFileNames(['photo.jpg', 'Photo.JPG', 'photo.jpg', '.profile', '.profile'])).toEqual([
    'photo.jpg',
    'Photo (2).JPG',
    'photo (3).jpg',
    '.profile',
    '.profile (2)',
  ]);
  // Names in the folder count as taken too, so both the plain name and number 2 are passed over.
  expect(uniqueFileNames(['leak.jpg'], ['LEAK.jpg', 'leak (2).jpg'])).toEqual(['leak (3).jpg']);
  expect(['Was 9:30?.jpg', 'con.txt', 'plan. ', '..'].map(safeFileName)).toEqual([
    'Was 9-30-.jpg',
    '_con.txt',
    'plan',
    'file',
  ]);
});

test('an archive has its parts where programs look for them', async () => {
  expect(crc32(new TextEncoder().encode('123456789'))).toBe(0xcb_f4_39_26);
  // The tests' browser reads files in the old way only.
  const read = (blob: Blob) =>
    new Promise<ArrayBuffer>((resolve) => {
      const reader = new FileReader();
      reader.addEventListener('load', () => resolve(reader.result as ArrayBuffer));
      reader.readAsArrayBuffer(blob);
    });
  const blob = new Blob(['0123456789']);
  // This `slice` ignores its bounds and gives the whole blob, which works because ten bytes fit in
  // a single piece.
  const file = Object.assign(blob, { slice: () => ({ arrayBuffer: () => read(blob) }) as Blob });
  const archive = await writeZip([{ name: 'a.txt', blob: file }], new Date(1975, 4, 6, 7, 8, 9));
  const view = new DataView(await read(archive));
  // The file part takes 30 + 5 + 10 = 45 bytes, the directory 46 + 5 = 51 and the end record 22,
  // together 118. The end record holds the directory's offset 6 bytes before its end and the
  // directory's size 10 before.
  expect([archive.size, view.getUint32(118 - 6, true), view.getUint32(118 - 10, true)]).toEqual([
    118, 45, 51,
  ]);
  // The directory entry starts at 45 and keeps its file's offset at byte 42; the first file begins
  // at 0.
  expect(view.getUint32(45 + 42, true)).toBe(0);
  // 1975 is raised to 1980, which adds nothing to the date, and 9 seconds become 4 units of two.
  expect(dosDateTime(new Date(1975, 4, 6, 7, 8, 9))).toEqual({
    time: 7 * 2048 + 8 * 32 + 4,
    date: 5 * 32 + 6,
  });
});

test('a phone saves them itself, under names that open', async () => {
  const files = ['leak', 'film.mov'].map(
    (name): FileInfo => ({
      id: name,
      name,
      size: 1,
      kind: name === 'leak' ? 'heic' : 'mov',
      scan: 'clean',
      viewable: true,
      ...(name !== 'leak' && { playable: 'video' }),
    }),
  );
  const phone = {
    saveAll: vi.fn<NativeHost['saveAll']>(async (_, tell) => {
      // None done of two reads as getting the first; two of two switches to saving.
      tell(0, 2);
      tell(2, 2);
      return 2;
    }),
  };
  pretendPhone(phone);
  const told: string[] = [];
  expect(await saveAll(files, (progress) => told.push(progress))).toBe(
    '2 pictures and videos saved to your Gallery, in the Halvo Varno album.',
  );
  expect(told).toEqual(['Getting them ready…', 'Getting 1 of 2…', 'Saving…']);
  expect(phone.saveAll.mock.calls[0]?.[0]).toEqual([
    { url: '/api/v1/files/leak', name: 'leak.heic', mime: 'image/heic' },
    { url: '/api/v1/files/film.mov', name: 'film.mov', mime: 'video/quicktime' },
  ]);
});
