/** Addresses under which pages show what the server holds. Small pictures stay on the phone for the next start. */
import { heldToken } from '../session.ts';
import { fetchBlob } from './fetch-blob.ts';
import { addressOf, filesIn, removeFile, writeFile } from './phone-folder.ts';

export const KEPT_PICTURES = 'kept-pictures';
const MOST_BYTES = 12 * 1024 * 1024;
const MOST_BYTES_IN_ALL = 250 * 1024 * 1024;

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
};

const addresses = new Map<string, Promise<string>>();
/** The names of the kept files, by their keys. */
let kept: Promise<Map<string, string>> | undefined;

export function localUrl(address: string): Promise<string> {
  const known = addresses.get(address);
  if (known) return known;
  const found = findAddress(address);
  addresses.set(address, found);
  // The next one who asks tries again.
  found.catch(() => addresses.delete(address));
  return found;
}

async function findAddress(address: string): Promise<string> {
  const [, id, size] = /^\/api\/v1\/files\/([\da-f-]{36})\?(thumb|view)=1$/.exec(address) ?? [];
  const key = id && `${id}-${size}`;
  const name = key && (await (kept ??= readKept())).get(key);
  const fromPhone = name && (await addressOf(`${KEPT_PICTURES}/${name}`).catch(() => null));
  if (fromPhone) return fromPhone;
  const picture = await fetchBlob(address);
  // From its file, or all that was ever shown would stay in memory.
  return (key && (await keep(key, picture))) || URL.createObjectURL(picture);
}

/** Answers the address of the kept picture, if it was kept. */
async function keep(key: string, picture: Blob): Promise<string | undefined> {
  const extension = EXTENSIONS[picture.type];
  if (!extension || picture.size > MOST_BYTES) return undefined;
  const owner = heldToken();
  const name = `${key}.${extension}`;
  const path = `${KEPT_PICTURES}/${name}`;
  try {
    await writeFile(path, picture);
    if (heldToken() === owner) {
      (await kept)?.set(key, name);
      return await addressOf(path);
    }
  } catch {}
  // Half a picture, or one of somebody who has left.
  await removeFile(path);
  return undefined;
}

/** The newest ones that fit together. The others go. */
async function readKept(): Promise<Map<string, string>> {
  const files = (await filesIn(KEPT_PICTURES)).toSorted((one, other) => other.mtime - one.mtime);
  let total = 0;
  const fitting = files.filter(({ size }) => (total += size) <= MOST_BYTES_IN_ALL);
  const tooMany = files.filter((file) => !fitting.includes(file));
  await Promise.all(tooMany.map(({ name }) => removeFile(`${KEPT_PICTURES}/${name}`)));
  return new Map(fitting.map(({ name }) => [withoutExtension(name), name]));
}

const withoutExtension = (name: string) => name.replace(/\.\w+$/, '');

export function forgetPictures(): void {
  for (const address of addresses.values()) {
    void address.then((known) => known.startsWith('blob:') && URL.revokeObjectURL(known)).catch(() => {});
  }
  addresses.clear();
  kept = Promise.resolve(new Map());
}
