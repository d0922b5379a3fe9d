/** Videos and sounds: they play from the server through a link that lasts a while, and from the phone once it has kept them. */
import { parseFileViewUrl } from '#web/files/public/file-addresses.ts';
import {
  isKeptLinkValid,
  keptLinkUntil,
  keptMediaFolder,
  keptMediaMaxFileBytes,
  pruneKeptMedia,
} from '#web/files/public/kept-media.ts';
import { DEFAULT_SERVER_URL } from '#web/foundation/build-settings.ts';
import { sendToServer } from '../phone-fetch.ts';
import { heldToken } from '../session.ts';
import { addressOf, download, filesIn, moveFile, removeFile } from './phone-folder.ts';
import { localUrl } from './pictures.ts';

const links = new Map<string, { url: string; until: number }>();
const downloads = new Set<string>();
/** The names of the kept files, by what they are of. */
let kept: Promise<Map<string, string>> | undefined;

const inFolder = (name: string) => `${keptMediaFolder}/${name}`;

export async function mediaUrl(address: string): Promise<string> {
  const file = parseFileViewUrl(address);
  if (!file) return localUrl(address);
  const name = (await (kept ??= tidy())).get(file.name);
  const fromPhone = name && (await addressOf(inFolder(name)).catch(() => null));
  if (fromPhone) return fromPhone;
  try {
    return `${DEFAULT_SERVER_URL}${await linkTo(file.id)}${file.converted ? '&c=1' : ''}`;
  } catch {
    return await localUrl(address);
  }
}

async function linkTo(id: string): Promise<string> {
  const known = links.get(id);
  if (known && isKeptLinkValid(known, Date.now())) return known.url;
  const holder = heldToken();
  const answer = await sendToServer(`/files/${id}/link`, { method: 'POST' });
  const { url, expiresAt } = (answer.ok ? await answer.json() : {}) as { url?: unknown; expiresAt?: string };
  if (typeof url !== 'string' || !url.startsWith(`/api/v1/files/${id}?`))
    throw new Error('There is no link.');
  if (heldToken() === holder) links.set(id, { url, until: keptLinkUntil(Date.parse(expiresAt ?? '')) });
  return url;
}

/** Each was given to the session of its time. */
export const forgetLinks = (): void => links.clear();

/** Keeps a file that was played far enough. It goes on in the background, and nobody hears when it fails. */
export async function keepMedia(address: string, extension: string): Promise<void> {
  const file = parseFileViewUrl(address);
  const token = heldToken();
  if (!file || !token || downloads.has(file.name)) return;
  const { name } = file;
  downloads.add(name);
  const part = inFolder(`${name}.part`);
  try {
    if ((await (kept ??= tidy())).has(name)) return;
    const size = await download(DEFAULT_SERVER_URL + address, part, { Authorization: `Bearer ${token}` });
    if (size > keptMediaMaxFileBytes || heldToken() !== token) throw new Error('It is not kept.');
    await moveFile(part, inFolder(`${name}.${extension}`));
    kept = tidy();
    await kept;
  } catch {
    await removeFile(part);
  } finally {
    downloads.delete(name);
  }
}

/** Removes what does not fit any more. Answers what is left. */
async function tidy(): Promise<Map<string, string>> {
  const found = await filesIn(keptMediaFolder);
  const files = found.map(({ name, size, mtime }) => ({ name, size, modified: mtime }));
  const { keep, drop } = pruneKeptMedia(files);
  const isComing = (name: string) => downloads.has(name.replace(/\.part$/, ''));
  const gone = drop.filter(({ name }) => !isComing(name));
  await Promise.all(gone.map(({ name }) => removeFile(inFolder(name))));
  return new Map(keep.map(({ name }) => [name.replace(/\.\w+$/, ''), name]));
}

export function forgetMedia(): void {
  forgetLinks();
  kept = Promise.resolve(new Map());
}
