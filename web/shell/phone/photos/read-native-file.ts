import { sleep } from '#web/foundation/sleep.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { pageAddress, readPart } from '../kept/phone-folder.ts';
import type { NativeFile } from '../native-plugins.ts';
import { webFetch } from '../phone-fetch.ts';

const PIECE_BYTES = 2 * 1024 * 1024;
/** The phone may still be writing it. */
const PAUSE_MS = 300;

/** Why a way did not work, in the words of the log. */
class ReadFailure extends Error {}

const isVideo = ({ name, type = '' }: NativeFile) =>
  type.startsWith('video/') || /\.(mov|mp4|m4v|3gp|webm)$/i.test(name);

/** Reads a file of the phone into the page, in whichever way works. */
export async function readNativeFile(file: NativeFile): Promise<File> {
  const kind = isVideo(file) ? 'video' : 'photo';
  const ways = {
    first: () => readWhole(file),
    retry: async () => {
      await sleep(PAUSE_MS);
      return readWhole(file);
    },
    pieces: () => readInPieces(file),
  };
  for (const [way, read] of Object.entries(ways)) {
    try {
      // The next one only when this one fails.
      const content = await read();
      return new File(content, file.name, { type: file.type || 'application/octet-stream' });
    } catch (failure) {
      const why = failure instanceof ReadFailure ? failure.message : 'error';
      console.warn(`ready-read ${kind} ${way} ${why}`);
    }
  }
  throw new UserError(
    kind === 'video'
      ? translate('This video could not be read. Try again, or pick it again from your library.')
      : translate('A photo could not be read. Try again.'),
  );
}

async function readWhole({ path, size }: NativeFile): Promise<BlobPart[]> {
  const answer = await webFetch(pageAddress(path));
  if (!answer.ok) throw new ReadFailure(`status ${answer.status}`);
  const content = await answer.blob();
  if (content.size < size) throw new ReadFailure('short');
  return [content];
}

/** To its end, also where the phone does not tell how large the file is. */
async function readInPieces({ path, size }: NativeFile): Promise<BlobPart[]> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let read = 0;
  for (;;) {
    const wanted = size > 0 ? Math.min(PIECE_BYTES, size - read) : PIECE_BYTES;
    const piece = wanted > 0 ? await readPart(path, read, wanted) : new Uint8Array();
    pieces.push(piece);
    read += piece.length;
    if (piece.length < PIECE_BYTES) break;
  }
  if (read < size) throw new ReadFailure('short');
  return pieces;
}
