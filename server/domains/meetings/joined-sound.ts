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
  parts: Part[];
};
type Part = {
  piece: KeptPiece;
  /** Where it begins in the joined sound, and in its piece, in samples. */
  start: number;
  from: number;
  length: number;
  /** When it begins. */
  at: number;
  /** Of the whole piece, without what the next one has, too. */
  seconds: number;
};

export const inMs = (samples: number): number => (samples / SAMPLE_RATE) * 1000;

/** When a piece of that many samples began. Its end is known best: it may begin with a moment that the one before has, too. */
export const beginOf = ({ toAt }: Pick<KeptPiece, 'toAt'>, samples: number): number =>
  Date.parse(toAt) - inMs(samples);

export async function soundOf({ fileId, type }: KeptPiece): Promise<Int16Array<ArrayBuffer>> {
  if (!fileId) throw new Error('Its sound is not here any more.');
  return samplesOf(pathOf(fileId), type, LONGEST_PIECE_S);
}

/** What is not written down yet, as one recording. `sounds`: those of the pieces, in their order. */
export function joined(pieces: readonly KeptPiece[], sounds: readonly Int16Array[]): JoinedSound {
  const all = pieces.map((piece, place) => {
    const sound = sounds[place] ?? new Int16Array();
    return { piece, sound, from: Math.round((piece.writtenMs / 1000) * SAMPLE_RATE), to: sound.length };
  });
  all.forEach((own, place) => {
    const next = all[place + 1];
    if (!next) return;
    const end = own.sound.length - sharedBy(own.sound, next.sound, SAMPLE_RATE);
    // Some of what both have may be written down already.
    next.from = Math.max(next.from, own.from - end);
    own.to = end;
  });
  const lengths = all.map(({ from, to }) => Math.max(0, to - from));
  const samples = new Int16Array(lengths.reduce((sum, length) => sum + length, 0));
  let start = 0;
  const parts = all.map(({ piece, sound, from, to }, place): Part => {
    const length = lengths[place] ?? 0;
    samples.set(sound.subarray(from, from + length), start);
    const at = beginOf(piece, sound.length) + inMs(from);
    const part = { piece, start, length, from, at, seconds: inMs(to) / 1000 };
    start += length;
    return part;
  });
  return { samples, parts };
}
