/**
 * A browser begins the next piece before it ends the last one, so that nothing is lost in between: a moment is in both, on a busy
 * computer more than one. Where it is, the sound itself tells.
 */
const SLOWER = 4;
/** Encoders begin softly. */
const SOFT_S = 0.04;
const PATTERN_S = 0.08;
/** Pieces share less than that. */
const MOST_S = 2;
const IS_SAME = 0.7;
/** Of all that both have, compared at once. */
const IS_ALL_SAME = 0.6;
/** Silence is alike everywhere. */
const IS_SOUND = 30;
/** So many places that fit are looked at closely. */
const MOST_PLACES = 40;

/** How many samples at the end of one piece the next one repeats. */
export function sharedBy(before: Int16Array, after: Int16Array, rate: number): number {
  const most = Math.round(MOST_S * rate);
  const end = slower(before.subarray(Math.max(0, before.length - most)));
  const begin = slower(after.subarray(0, most));
  const soft = Math.round((SOFT_S * rate) / SLOWER);
  const length = Math.round((PATTERN_S * rate) / SLOWER);
  const first = firstSound(begin, soft, length);
  if (first === null) return 0;
  const places: { at: number; likeness: number }[] = [];
  for (let at = end.length - length; at >= first; at -= 2) {
    const likeness = likenessOf(end, at, begin, first, length);
    if (likeness > IS_SAME) places.push({ at, likeness });
  }
  let best = { likeness: IS_ALL_SAME, shared: 0 };
  for (const { at } of places.toSorted((one, other) => other.likeness - one.likeness).slice(0, MOST_PLACES)) {
    // Where the next piece would begin in this one.
    const from = at - first;
    const likeness = likenessOf(end, from + soft, begin, soft, end.length - from - soft);
    if (likeness > best.likeness) best = { likeness, shared: end.length - from };
  }
  return best.shared * SLOWER;
}

/** The first moment in which there is anything to hear. */
function firstSound(sound: Float32Array, from: number, length: number): number | null {
  for (let at = from; at + length <= sound.length; at += length) {
    const part = sound.subarray(at, at + length);
    const square = part.reduce((sum, sample) => sum + sample ** 2, 0);
    if (Math.sqrt(square / length) > IS_SOUND) return at;
  }
  return null;
}

/** From -1 to 1, whatever their loudness. */
function likenessOf(
  one: Float32Array,
  at: number,
  other: Float32Array,
  from: number,
  length: number,
): number {
  let [product, square, otherSquare] = [0, 0, 0];
  for (let place = 0; place < length; place++) {
    const [a, b] = [one[at + place] ?? 0, other[from + place] ?? 0];
    product += a * b;
    square += a * a;
    otherSquare += b * b;
  }
  return product / (Math.sqrt(square * otherSquare) || Infinity);
}

function slower(samples: Int16Array): Float32Array {
  const slow = new Float32Array(Math.floor(samples.length / SLOWER));
  for (let at = 0; at < slow.length; at++) {
    let sum = 0;
    for (let one = 0; one < SLOWER; one++) sum += samples[at * SLOWER + one] ?? 0;
    slow[at] = sum / SLOWER;
  }
  return slow;
}
