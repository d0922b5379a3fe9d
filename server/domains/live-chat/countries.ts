/**
 * In which country a visitor is, by their network address. The list comes from where the settings say, once some
 * organization uses its chat, and is renewed each month.
 */

import { readFile, rename, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { type CountryResponse, Reader } from 'mmdb-lib';
import { now, nowInMs } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

const KEPT_MS = 31 * DAY_MS;
const PATIENCE_MS = 10 * 60_000;

let list: Reader<CountryResponse> | undefined;
/** When it was renewed last. */
let renewedAt = 0;
let underway: Promise<void> | undefined;

export function countryCheck(): LiveChatSettings['countryCheck'] {
  if (list) return 'ok';
  return settings.countryList === 'none' ? 'off' : 'not_loaded';
}

/** By its two letters; undefined for addresses that the list does not have, such as those inside of a company. */
export function countryOf(address: string | undefined): string | undefined {
  if (!list || !address) return undefined;
  try {
    return list.get(address)?.country?.iso_code;
  } catch {
    return undefined;
  }
}

/** Looks after the list for as long as the server runs. */
export function keepCountryList(): () => void {
  const look = () => void loadCountryList();
  look();
  const timer = setInterval(look, DAY_MS);
  return () => {
    clearInterval(timer);
    list = undefined;
  };
}

/** Also when an organization begins to use its chat. What fails today is tried again tomorrow; visitors chat meanwhile. */
export function loadCountryList(): Promise<void> {
  underway ??= load()
    .catch((error: unknown) => console.warn(`The list of countries could not be loaded. ${error}`))
    .finally(() => {
      underway = undefined;
    });
  return underway;
}

async function load(): Promise<void> {
  const { countryList: source } = settings;
  const isUsed = get(sql`select 1 from liveChatSettings where json_extract(changed, '$.enabled')`);
  if (source === 'none' || !isUsed || (list && renewedAt > nowInMs() - KEPT_MS)) return;
  const file = /^https?:/i.test(source) ? join(settings.data, 'countries.mmdb') : source;
  const writtenAt = await stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => undefined,
  );
  if (file !== source && (writtenAt ?? 0) < nowInMs() - KEPT_MS) {
    const fetching = fetchList(source.replace('{month}', now().slice(0, 7)), file);
    // An old list is better than none.
    await (writtenAt === undefined ? fetching : fetching.catch(console.warn));
  }
  list = new Reader<CountryResponse>(await readFile(file));
  // An old one that was kept is still as old: tomorrow it is tried again.
  renewedAt = file === source ? nowInMs() : (await stat(file)).mtimeMs;
}

async function fetchList(address: string, file: string): Promise<void> {
  const answer = await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MS) });
  if (!answer.ok) throw new Error(`${address} answers ${answer.status}.`);
  const bytes = Buffer.from(await answer.arrayBuffer());
  const content = address.endsWith('.gz') ? await promisify(gunzip)(bytes) : bytes;
  // Half a list, or a page that stands in its place, is none.
  if (!new Reader(content).metadata.nodeCount)
    throw new Error(`There is no list of countries at ${address}.`);
  await writeFile(`${file}.new`, content);
  await rename(`${file}.new`, file);
}
