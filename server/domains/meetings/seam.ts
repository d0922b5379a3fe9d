/**
 * A browser begins the next piece before it ends the last one, so that nothing is lost in between: a moment is in both. Where it is, the
 * sound itself tells.
 */
const SLOWER = 4;
/** Encoders begin softly. */
const SOFT_S = 0.04;
const PATTERN_S = 0.08;
/** Pieces share less than that. */
const MOST_S = 0.4;
const IS_SAME = 0.7;

/** How many samples at the end of one piece the next one repeats. */
export function sharedBy(before: Int16Array, after: Int16Array, rate: number): number {
  const end = slower(before.subarray(Math.max(0, before.length - Math.round(MOST_S * rate))));
  const soft = Math.round((SOFT_S * rate) / SLOWER);
  const length = Math.round((PATTERN_S * rate) / SLOWER);
  const pattern = slower(after.subarray(0, (soft + length) * SLOWER)).subarray(soft);
  if (pattern.length < length || end.length < length) return 0;
  const loudness = Math.hypot(...pattern);
  let best = { likeness: IS_SAME, at: -1 };
  // Of places that fit equally well the last one counts.
  for (let at = end.length - length; at >= 0; at -= 2) {
    let [product, square] = [0, 0];
    for (let place = 0; place < length; place++) {
      const sample = end[at + place] ?? 0;
      product += sample * (pattern[place] ?? 0);
      square += sample ** 2;
    }
    const likeness = product / (loudness * Math.sqrt(square) || Infinity);
    if (likeness > best.likeness + 0.01) best = { likeness, at };
  }
  if (best.at < 0) return 0;
  return Math.max(0, (end.length - best.at + soft) * SLOWER);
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
