/** The sound of a meeting, read from the pieces in which it came. */
import { pathOf } from '#server/core/files.ts';
import { SAMPLE_RATE, samplesOf } from '#server/domains/voice/public/sound.ts';
import { sharedBy } from './seam.ts';

/** Phones may let a piece go on for longer. */
const LONGEST_PIECE_S = 600;

export type KeptPiece = {
  seq: number;
  fileId: string | null;
  type: string;
  fromAt: string;
  toAt: string;
  /** So much of it stands in the transcript. */
  writtenMs: number;
  failures: number;
  notBefore: string | null;
  device: string | null;
  /** In calls, of which each piece is of one person. */
  speaker: string | null;
  speakerId: string | null;
};

export type JoinedSound = {
  samples: Int16Array<ArrayBuffer>;
  /** Where each piece begins in it. */
  parts: { piece: KeptPiece; start: number; length: number }[];
};

export async function soundOf({ fileId, type }: KeptPiece): Promise<Int16Array<ArrayBuffer>> {
  if (!fileId) throw new Error('Its sound is not here any more.');
  return samplesOf(pathOf(fileId), type, LONGEST_PIECE_S);
}

/** What is not written down yet, as one recording. `sounds`: those of the pieces, in their order. */
export function joined(pieces: readonly KeptPiece[], sounds: readonly Int16Array[]): JoinedSound {
  const left = pieces.map(
    ({ writtenMs }, place) =>
      sounds[place]?.subarray(Math.round((writtenMs / 1000) * SAMPLE_RATE)) ?? new Int16Array(),
  );
  left.forEach((own, place) => {
    const next = left[place + 1];
    const shared = next ? sharedBy(own, next, SAMPLE_RATE) : 0;
    if (shared > 0) left[place] = own.subarray(0, Math.max(0, own.length - shared));
  });
  const samples = new Int16Array(left.reduce((sum, { length }) => sum + length, 0));
  let start = 0;
  const parts = pieces.map((piece, place) => {
    const own = left[place] ?? new Int16Array();
    samples.set(own, start);
    const part = { piece, start, length: own.length };
    start += own.length;
    return part;
  });
  return { samples, parts };
}
