/*
 * Turns a stored file's record into a name and type for saving, then fetches its content as a
 * response or as a `File`. `asSaveItem` comes first, since both fetchers take its result.
 */
import type { FileInfo } from '#shared/records/files.ts';
import { safeFileName } from '#shared/texts/file-names.ts';
import { downloadName, fileKind } from '#shared/vocabulary/files.ts';
import { fetchHeard } from '#web/foundation/fetch-whole.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { fileUrl } from '../public/file-addresses.ts';
import { MEDIA_MIME_TYPES } from './media-words.ts';

/** A stored file under the name and type that other programs need. */
export type SaveItem = { file: FileInfo; name: string; mime: string };

/**
 * A kind without an entry in `MEDIA_MIME_TYPES` becomes plain bytes.
 */
export function asSaveItem(file: FileInfo): SaveItem {
  const kind = fileKind(file);
  return {
    file,
    name: safeFileName(downloadName(file.name, kind)),
    mime: MEDIA_MIME_TYPES[kind] ?? 'application/octet-stream',
  };
}

/** Fails with words for the person. */
export async function fetchStored({ file }: SaveItem, address = fileUrl(file)): Promise<Response> {
  // A failed request becomes null and so ends in the same `UserError` as a bad status; only 409
  // has words of its own.
  const answer = await fetchHeard(address, { credentials: 'same-origin' }).catch(() => null);
  if (answer?.status === 200) return answer.content;
  throw new UserError(
    answer?.status === 409
      ? translate('A file is still being checked for viruses. Try again shortly.')
      : translate('{name} could not be fetched.', { name: file.name }),
  );
}

export async function fetchAsFile(item: SaveItem, address?: string): Promise<File> {
  const content = await (await fetchStored(item, address)).blob();
  // The server says of most files only that they are files.
  const type = content.type === 'application/octet-stream' ? '' : content.type;
  // The answer's own type wins if it is specific; an empty or general one gives way to the type
  // derived from the file's kind.
  return new File([content], item.name, { type: type || item.mime });
}
