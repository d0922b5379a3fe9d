/** How the page hands a video to the phone app, and when it gives up waiting for one. */

import { dataAddress } from '#web/foundation/data-address.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

/** The person did not want it any more. Nobody needs to be told. */
export class CancelledError extends Error {
  override name = 'CancelledError';

  constructor() {
    super('Cancelled.');
  }
}

type PieceOptions = {
  pieceSize?: number;
  signal?: AbortSignal;
  /** From 0 to 1. */
  onProgress?: (done: number) => void;
};

/** Each piece goes as base64, once the one before was taken. */
export async function sendVideoInPieces(
  file: Blob,
  sink: (base64: string, isFirst: boolean) => Promise<void>,
  { pieceSize = 3 * 1024 * 1024, signal, onProgress }: PieceOptions = {},
): Promise<void> {
  let offset = 0;
  do {
    if (signal?.aborted) throw new CancelledError();
    // A long video never fits into memory.
    await sink(await asBase64(file.slice(offset, offset + pieceSize)), offset === 0);
    offset += pieceSize;
    onProgress?.(file.size > 0 ? Math.min(1, offset / file.size) : 1);
  } while (offset < file.size);
}

async function asBase64(piece: Blob): Promise<string> {
  const address = await dataAddress(piece).catch((error: unknown) => {
    const isTold = error instanceof Error && error.message;
    throw isTold ? error : new UserError(translate('The video could not be read. Try again.'));
  });
  return address.slice(address.indexOf(',') + 1);
}

export const videoStallMs = 120_000;

/** `stalled` fails once so long has gone by without a `touch`; `onStall` ends the work. */
export function videoStallWatchdog(
  ms: number,
  onStall: () => void,
): { touch: () => void; done: () => void; stalled: Promise<never> } {
  const { promise: stalled, reject } = Promise.withResolvers<never>();
  // It may happen after the last one who waited has left.
  stalled.catch(() => {});
  const stall = () => {
    onStall();
    reject(
      new UserError(
        translate('This video is taking too long to get ready. Check the connection and try again.'),
      ),
    );
  };
  let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(stall, ms);
  return {
    stalled,
    touch: () => {
      // A late report must not start it again.
      if (timer === undefined) return;
      clearTimeout(timer);
      timer = setTimeout(stall, ms);
    },
    done: () => {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}

export function videoExtension(name: string, type: string): string {
  const ending = /\.([a-z\d]{1,5})$/i.exec(name)?.[1];
  return ending?.toLowerCase() ?? (type === 'video/mp4' ? 'mp4' : 'mov');
}
