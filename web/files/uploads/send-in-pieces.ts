import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { ApiError } from '#web/foundation/api.ts';
import {
  type Arrival,
  type ArrivalPath,
  beginArrival,
  type Piece,
  readArrival,
  sendPiece,
} from '../queries.ts';
import { hashOf } from './hash-of.ts';
import { inTurn } from './in-turn.ts';
import { insistOn } from './insist.ts';
import { cannotRead } from './send-whole.ts';
import type { Road } from './upload-store.ts';

type Ending = { dto: FileInfo } | { link: TempLink };

/**
 * Sends a file piece by piece, so that a lost connection costs one piece at most. The page never holds a whole one.
 * `finish` tells the server that all of it is there.
 */
export function sendInPieces(file: File, path: ArrivalPath, finish: (id: string) => Promise<Ending>): Road {
  const count = Math.ceil(file.size / UPLOAD_PIECE_BYTES);
  let id: string | undefined;
  let next = 0;

  return (tell, signal) => {
    const take = ({ file: dto, link, pieces, received }: Arrival) => {
      id = (dto ?? link)?.id;
      next = pieces;
      tell({ dto, link, received });
    };
    const lookAgain = async () => {
      if (id) take(await readArrival(path, id));
    };
    const forget = (error: unknown) => {
      if (!(error instanceof ApiError) || error.status !== 404) throw error;
      id = undefined;
      next = 0;
      tell({ dto: undefined, link: undefined, received: 0 });
    };
    const sendNext = async () => {
      const piece = await readPiece(file, next);
      signal.throwIfAborted();
      if (!id) {
        take(await beginArrival(path, file, piece));
        return;
      }
      await sendPiece(path, id, next, piece);
      next += 1;
      tell({ received: Math.min(file.size, next * UPLOAD_PIECE_BYTES) });
    };
    const takeStep = async () => {
      if (id && next >= count) return finish(id);
      await inTurn(sendNext);
      return undefined;
    };

    return insistOn(async (insist) => {
      // It was begun earlier. Where the server has lost it and no message waits for it, it begins anew.
      await insist(lookAgain).catch(forget);
      let ending: Ending | undefined;
      // The server takes them in their order.
      while (!ending) ending = await insist(takeStep, lookAgain);
      return ending;
    }, signal);
  };
}

async function readPiece(file: File, number: number): Promise<Piece> {
  const start = number * UPLOAD_PIECE_BYTES;
  const bytes = file.slice(start, start + UPLOAD_PIECE_BYTES);
  const sha256 = await hashOf(bytes).catch(() => {
    throw cannotRead();
  });
  return { bytes, sha256 };
}
