/** The files that come with an e-mail, among them the pictures that stand in its HTML. */
import { write } from '#server/core/database.ts';
import { removeFreeFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { MAX_FILE_BYTES } from '#shared/vocabulary/files.ts';
import type { KeptFile } from '../public/incoming-mail.ts';
import { fileFrom, type Mail, type MailFile, MOST_FILES } from './read-mail.ts';

export type KeptFiles = { attachments: KeptFile[]; html: string | null };

/** Stores them, all or none, and gives the HTML their ids. */
export async function keepFiles(organizationId: string, { files, html }: Mail): Promise<KeptFiles> {
  const shown = await picturesIn(html?.pictures ?? new Map(), files);
  const kept: KeptFiles = { attachments: [], html: html?.html ?? null };
  try {
    for (const file of new Set([...files, ...shown.keys()])) {
      // One after the other, or they would fill the memory.
      const attachment = await keepFile(organizationId, file);
      kept.attachments.push({ ...attachment, inline: shown.has(file) });
      const mark = shown.get(file);
      if (mark && attachment.fileId) kept.html = kept.html?.replaceAll(mark, attachment.fileId) ?? null;
    }
    return kept;
  } catch (error) {
    dropFiles(kept);
    throw error;
  }
}

async function keepFile(organizationId: string, { name, content }: MailFile): Promise<KeptFile> {
  const size = content.byteLength;
  if (size > MAX_FILE_BYTES) return { fileId: null, name, size, note: 'Not kept: it is too large.' };
  const { id } = await addFile([content], { organizationId, name, uploadedById: null });
  return { fileId: id, name, size };
}

/** For an e-mail that could not be taken in after all. */
export function dropFiles({ attachments }: KeptFiles): void {
  if (attachments.length > 0) write(() => removeFreeFiles(attachments.flatMap(({ fileId }) => fileId ?? [])));
}

/** Each picture that the HTML shows, with the id that stands for it there. */
async function picturesIn(
  pictures: ReadonlyMap<string, string>,
  files: readonly MailFile[],
): Promise<Map<MailFile, string>> {
  const found = await Promise.all(
    [...pictures].slice(0, MOST_FILES).map(async ([address, id]) => {
      const [, cid] = /^cid:(.*)$/is.exec(address) ?? [];
      const file = cid === undefined ? await writtenOut(address) : files.find((one) => isNamed(one, cid));
      return file && ([file, id] as const);
    }),
  );
  return new Map(found.filter((picture) => picture !== undefined));
}

const isNamed = ({ cid }: MailFile, name: string) =>
  cid !== undefined && (cid === name || encodeURIComponent(cid) === name || encodeURI(cid) === name);

/** The picture of a `data:` address. */
async function writtenOut(address: string): Promise<MailFile | undefined> {
  try {
    const answer = await fetch(address);
    const content = Buffer.from(await answer.arrayBuffer());
    const contentType = answer.headers.get('content-type') ?? '';
    return fileFrom({ content, contentType });
  } catch {
    return undefined;
  }
}
