import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '../public/records.ts';
import { preparePdf } from './documents.ts';
import { makingSettled, startMaking } from './making.ts';

const server = openTestServer();

/** A small disk, as Microsoft's locked files are one, with nothing but the name of what is locked. */
function lockedWorkbook(sectorSize = 9): Buffer {
  const disk = Buffer.alloc(3 * 512);
  disk.write('d0cf11e0a1b11ae1', 0, 'hex');
  disk.writeUInt16LE(sectorSize, 0x1e);
  disk.writeUInt32LE(1, 0x30);
  disk.writeUInt32LE(0xfffffffe, 512 + 4);
  const name = 'EncryptedPackage';
  disk.write(name, 1024, 'utf16le');
  disk.writeUInt16LE(2 * name.length + 2, 1024 + 64);
  return disk;
}

test('a document that cannot be read is only downloaded, and ends no server', async () => {
  // As LibreOffice does with what it cannot load: it leaves nothing behind, and says that all is well.
  const programs = resolve(settings.data, 'programs');
  mkdirSync(programs);
  writeFileSync(join(programs, 'soffice'), '#!/bin/sh\nexit 0\n');
  chmodSync(join(programs, 'soffice'), 0o755);
  process.env.PATH = programs + delimiter + process.env.PATH;
  const organizationId = server.organization();
  const add = (name: string, content: Buffer) =>
    addFile([content], { organizationId, name, uploadedById: null }).then(({ id, size }) => ({
      id,
      organizationId,
      name,
      size,
      createdAt: '',
    }));
  const stop = startMaking();
  for (const [file, code] of [
    [await add('letter.docx', Buffer.from('PK\u0003\u0004 cut off')), 'not_shown'],
    [await add('prices.xlsx', lockedWorkbook()), 'locked'],
    // It says that its parts are of 512 MB.
    [await add('damaged.xls', lockedWorkbook(29)), 'not_shown'],
  ] as const) {
    expect(await preparePdf(file)).toEqual({ status: 'pending' });
    await makingSettled();
    await expect(preparePdf(file)).rejects.toMatchObject({ status: 422, code });
  }
  stop();
});
