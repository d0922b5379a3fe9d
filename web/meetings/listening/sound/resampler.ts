import { LISTEN_RATE } from '#shared/vocabulary/listening.ts';

const LOUDEST = 32_767;
const asSample = (value: number): number =>
  Math.max(-LOUDEST - 1, Math.min(LOUDEST, Math.round(value * LOUDEST)));

/** Makes samples of 16 kHz out of the blocks that a browser hears. Each speaker has one, since it remembers the last block. */
export function makeResampler16k(rate: number): (block: Float32Array) => Int16Array<ArrayBuffer> {
  if (rate === LISTEN_RATE) return converted;
  if (rate > LISTEN_RATE && rate % LISTEN_RATE === 0) return averaging(rate / LISTEN_RATE);
  return interpolating(rate / LISTEN_RATE);
}

/** `Int16Array.from` takes many times as long. */
function converted(block: Float32Array): Int16Array<ArrayBuffer> {
  const samples = new Int16Array(block.length);
  for (let at = 0; at < block.length; at++) samples[at] = asSample(block[at] ?? 0);
  return samples;
}

function averaging(each: number) {
  let [sum, count] = [0, 0];
  return (block: Float32Array) => {
    const samples = new Int16Array(Math.floor((count + block.length) / each));
    let next = 0;
    for (const value of block) {
      sum += value;
      count += 1;
      if (count < each) continue;
      samples[next++] = asSample(sum / each);
      [sum, count] = [0, 0];
    }
    return samples;
  };
}

/** `step`: from one sample to the next, in those of the source. */
function interpolating(step: number) {
  /** Where the next one is read, from the beginning of the current block. */
  let position = 0;
  let last = 0;
  return (block: Float32Array) => {
    const samples: number[] = [];
    for (; Math.floor(position) + 1 < block.length; position += step) {
      const place = Math.floor(position);
      const before = place < 0 ? last : (block[place] ?? 0);
      const part = position - place;
      samples.push(asSample(before * (1 - part) + (block[place + 1] ?? 0) * part));
    }
    last = block.at(-1) ?? last;
    position -= block.length;
    return new Int16Array(samples);
  };
}
