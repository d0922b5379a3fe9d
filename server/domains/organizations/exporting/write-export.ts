/** Writes the ZIP of an export, in a process of its own, from what the database held when that began. */
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { stringify } from 'csv-stringify/sync';
import { ZipFile } from 'yazl';
import { closeDatabase, each, get, openSnapshot, type Sql, sql } from '#server/core/database.ts';
import { type Content, pathOf } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import type { DataExport } from '#shared/records/organizations.ts';
import { safeFileName, uniqueNames } from '#shared/texts/file-names.ts';
import { readmeOf } from './readme.ts';

export type ExportPlan = {
  database: string;
  /** The folder with everything that is stored. */
  data: string;
  /** Where the ZIP is written. */
  target: string;
  about: { organization: string; reader: string };
  sheets: readonly { name: string; rows: Sql }[];
  /** Every file that is taken along. */
  files: Sql;
};

export type MadeExport = Pick<DataExport, 'sizeBytes' | 'fileCount' | 'skippedCount'>;

type Row = Record<string, string | number | null>;
/** In the ZIP, by the ids of the files. */
type Paths = ReadonlyMap<string, string>;

const ROWS_AT_ONCE = 100;
/** What a cell holds in most programs. Longer texts would break the rows after it. */
const LONGEST_CELL = 32_767;
const CUT = ' … (whole in the folder “data”)';

export async function writeExport({
  database,
  data,
  target,
  about,
  sheets,
  files,
}: ExportPlan): Promise<MadeExport> {
  settings.data = data;
  openSnapshot(database);
  const zip = new ZipFile();
  const written = pipeline(zip.outputStream, createWriteStream(target, { flush: true }));
  let part: Readable | undefined;
  // The disk may be full: what is being read then would wait for ever.
  written.catch((error: Error) => part?.destroy(error));
  const add = async (path: string, content: Content, compress = true) => {
    part = Readable.from(content, { objectMode: false });
    const isRead = once(part, 'end');
    zip.addReadStream(part, path, { compress });
    await isRead;
  };

  const paths = placesOf(files);
  const tables: { name: string; rows: number }[] = [];
  for (const { name, rows } of sheets) {
    if (!get(sql`select 1 from (${rows}) limit 1`)) continue;
    const table = { name, rows: 0 };
    await add(
      `spreadsheets/${name}.csv`,
      spreadsheet(rows, paths, (count) => (table.rows += count)),
    );
    await add(`data/${name}.jsonl`, records(rows, paths));
    tables.push(table);
  }
  // While somebody reads it as it was, the database cannot put its files in order.
  closeDatabase();

  const unread: string[] = [];
  for (const [id, path] of paths) {
    const file = await open(pathOf(id)).catch(() => undefined);
    const noteUnread = () => unread.push(path);
    if (!file) noteUnread();
    // They are pictures and PDFs, for the most part, which do not get smaller.
    else await add(path, contentOf(file, noteUnread), false);
  }
  await add('README.txt', [Buffer.from(readmeOf({ ...about, tables, files: paths.size, unread }))]);
  zip.end();
  await written;
  const { size } = await stat(target);
  return { sizeBytes: size, fileCount: paths.size - unread.length, skippedCount: unread.length };
}

/** By months, under the names that people gave them. */
function placesOf(files: Sql): Paths {
  const unique = uniqueNames();
  const paths = new Map<string, string>();
  type File = { fileId: string; name: string; createdAt: string };
  for (const { fileId, name, createdAt } of each<File>(files)) {
    paths.set(fileId, unique(`files/${createdAt.slice(0, 7)}/${safeFileName(name)}`));
  }
  return paths;
}

function* spreadsheet(rows: Sql, paths: Paths, onRows: (count: number) => void): Iterable<Uint8Array> {
  let isFirst = true;
  for (const some of inPieces(each<Row>(rows))) {
    const cells = some.map((row) => {
      // It is for programs, and would fill the screen.
      const { html: _, ...shown } = placed(row, paths);
      return shown;
    });
    // Spreadsheet programs run what begins like a formula, and read other letters only after this mark.
    const options = { header: isFirst, bom: isFirst, escape_formulas: true, cast: { string: fitting } };
    yield Buffer.from(stringify(cells, options));
    onRows(some.length);
    isFirst = false;
  }
}

const fitting = (text: string): string =>
  text.length < LONGEST_CELL ? text : text.slice(0, LONGEST_CELL - CUT.length - 1).toWellFormed() + CUT;

function* records(rows: Sql, paths: Paths): Iterable<Uint8Array> {
  for (const some of inPieces(each<Row>(rows))) {
    yield Buffer.from(some.map((row) => `${JSON.stringify(placed(row, paths))}\n`).join(''));
  }
}

/** Where the file lies, in place of its id; nothing for one that is not in the ZIP. */
function placed(row: Row, paths: Paths): Row {
  if (!('fileId' in row)) return row;
  const { fileId, ...rest } = row;
  return { ...rest, file: paths.get(String(fileId)) ?? null };
}

function* inPieces(rows: Iterable<Row>): Iterable<Row[]> {
  let some: Row[] = [];
  for (const row of rows) {
    some.push(row);
    if (some.length < ROWS_AT_ONCE) continue;
    yield some;
    some = [];
  }
  if (some.length > 0) yield some;
}

/** A file that breaks off is in the ZIP as far as it could be read. */
async function* contentOf(file: FileHandle, onFailure: () => void): AsyncIterable<Uint8Array> {
  try {
    yield* file.createReadStream({ highWaterMark: 256 * 1024 }) as AsyncIterable<Uint8Array>;
  } catch {
    onFailure();
  }
}
