/** The sound of a meeting, read from the pieces in which it came. */
import { pathOf } from '#server/core/files.ts';
import { SAMPLE_RATE, samplesOf } from '#server/domains/voice/public/sound.ts';
import type { Stretch } from './passages.ts';
import type { KeptPiece } from './pieces.ts';
import { sharedBy } from './seam.ts';

/** Phones may let a piece go on for longer. */
const LONGEST_PIECE_S = 600;

export type JoinedSound = {
  samples: Int16Array<ArrayBuffer>;
  parts: Part[];
};
type Part = {
  stretch: Stretch;
  /** Where it begins in the joined sound, and in its piece, in samples. */
  start: number;
  from: number;
  length: number;
  /** When it begins. */
  at: number;
  /** Of the piece up to its end, without what the next one has, too. */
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

const inSamples = (ms: number): number => Math.round((ms / 1000) * SAMPLE_RATE);

/** Stretches that follow each other, as one recording. `sounds`: of their whole pieces. */
export function joined(
  stretches: readonly Stretch[],
  sounds: ReadonlyMap<KeptPiece, Int16Array>,
): JoinedSound {
  const all = stretches.map((stretch) => {
    const sound = sounds.get(stretch.piece) ?? new Int16Array();
    const to = stretch.to === null ? sound.length : inSamples(stretch.to);
    return { stretch, sound, from: inSamples(stretch.from), to };
  });
  all.forEach((own, place) => {
    const next = all[place + 1];
    if (!next || next.stretch.piece === own.stretch.piece) return;
    const end = own.sound.length - sharedBy(own.sound, next.sound, SAMPLE_RATE, toldTwice(next));
    // The one before may have some of what both have.
    next.from = Math.max(next.from, own.from - end);
    own.to = end;
  });
  const lengths = all.map(({ from, to }) => Math.max(0, to - from));
  const samples = new Int16Array(lengths.reduce((sum, length) => sum + length, 0));
  let start = 0;
  const parts = all.map(({ stretch, sound, from, to }, place): Part => {
    const length = lengths[place] ?? 0;
    samples.set(sound.subarray(from, from + length), start);
    const at = beginOf(stretch.piece, sound.length) + inMs(from);
    const part = { stretch, start, length, from, at, seconds: inMs(to) / 1000 };
    start += length;
    return part;
  });
  return { samples, parts };
}

/** In seconds: its recorder tells how long a piece is without what the one before has, too. */
const toldTwice = ({ stretch, sound }: { stretch: Stretch; sound: Int16Array }): number =>
  (inMs(sound.length) - (Date.parse(stretch.piece.toAt) - Date.parse(stretch.piece.fromAt))) / 1000;
