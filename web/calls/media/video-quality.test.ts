/*
 * Checks the rules that choose how much video a call captures and sends, with fixed inputs and
 * exact results. The heat step is worked out first from power readings, then let down slowly, then
 * used to cut a profile, and each of these is tried on its own. The later tests take the encoding
 * for one receiving page and the one-line summary of a call's video. Nothing here needs a browser,
 * a camera or a clock, as times and sizes are passed in as numbers.
 */
import { expect, test } from 'vitest';
import { encodingFor } from './peers/encoding.ts';
import { factsLine, isHardware, rate } from './video-facts.ts';
import { derate, nextStep, screenPixelDensity, targetStep, videoProfile } from './video-quality.ts';

// Each row holds a name, the arguments of targetStep and the step it must give. The signals are
// not added up: the largest one wins, so fair (1), critical (3) and headroom 0 (0) give 3.
test.each<[string, Parameters<typeof targetStep>, number]>([
  [
    'a mobile network costs a step',
    [null, { lowPower: null, pressure: null, headroom: null, network: 'cell' }, 'standard'],
    1,
  ],
  [
    'unless the best is asked for',
    [null, { lowPower: null, pressure: null, headroom: null, network: 'cell' }, 'high'],
    0,
  ],
  [
    'a phone that spares its battery',
    ['nominal', { lowPower: true, pressure: null, headroom: null, network: null }, 'high'],
    1,
  ],
  ['little headroom', [null, { lowPower: null, pressure: null, headroom: 0.85, network: null }, 'high'], 1],
  ['none', [null, { lowPower: null, pressure: null, headroom: 1, network: null }, 'high'], 2],
  [
    'a number that is none',
    [null, { lowPower: null, pressure: null, headroom: Number.NaN, network: null }, 'high'],
    0,
  ],
  [
    'the worst of all counts',
    ['fair', { lowPower: null, pressure: 'critical', headroom: 0, network: null }, 'high'],
    3,
  ],
])('%s', (_, given, step) => {
  expect(targetStep(...given)).toBe(step);
});

test('it goes up at once, and down a step a minute', () => {
  // At 59,999 ms the step is still 3. At 60,000 ms it falls to 2 and not straight to the target 0.
  expect([nextStep(0, 3, 0), nextStep(3, 0, 59_999), nextStep(3, 0, 60_000)]).toEqual([3, 3, 2]);
});

test('a warm phone captures and sends less, and never more than before', () => {
  const sizes = (step: 1 | 2, quality: 'standard' | 'saver') => {
    const { capture, encoding } = derate(videoProfile(true, quality), step);
    return [capture.width, capture.height, capture.frameRate, encoding.bitrate];
  };
  expect(sizes(1, 'standard')).toEqual([640, 360, 15, 350_000]);
  // 240 lines at 16:9 would be 426.67 wide. The width is rounded down to a multiple of 8, which
  // gives 424.
  expect(sizes(2, 'standard')).toEqual([424, 240, 10, 180_000]);
  // The saver profile already has 360 lines, 15 frames and 350,000 bits, so step 1 changes
  // nothing.
  expect(sizes(1, 'saver')).toEqual([640, 360, 15, 350_000]);
  expect([screenPixelDensity(3), screenPixelDensity(1), screenPixelDensity(Number.NaN)]).toEqual([
    3, 1.5, 1.5,
  ]);
});

test('a picture goes to each page as large as it is shown there', () => {
  const how = { bitrate: 1_700_000, frameRate: 30, largestSide: 1280 };
  const sending = { ...how, layers: [], codec: 'vp8', keeps: 'balance' } as const;
  const camera = { width: 1280, height: 720 };
  expect(encodingFor(sending, null, camera).active).toBe(false);
  // 1280 / 320 = 4, so the picture shrinks to just the size of the element.
  expect(encodingFor(sending, { width: 320, height: 180 }, camera)).toMatchObject({
    scaleResolutionDownBy: 4,
  });
  // A camera that gives more than it was asked for, and an element larger than the picture.
  expect(encodingFor(sending, { width: 3000, height: 2000 }, { width: 2560, height: 1440 })).toEqual({
    active: true,
    maxFramerate: 30,
    maxBitrate: 1_700_000,
    scaleResolutionDownBy: 2,
  });
});

test('the facts of a call’s video are one line that the server takes', () => {
  expect([
    isHardware(undefined, 'ExternalEncoder'),
    isHardware(undefined, 'libvpx'),
    isHardware(undefined, 'unknown'),
  ]).toEqual([true, false, null]);
  // 10 over 5 gives 2 when there is no earlier reading. A count that fell from 2 to 1, or a time
  // that stayed at 4, gives null and not a negative or endless rate.
  expect([rate(10, undefined, 5, undefined), rate(1, 2, 5, 4), rate(3, 2, 4, 4)]).toEqual([2, null, null]);
  const out = {
    codec: 'video/H264',
    hw: true,
    height: 480,
    fps: 24,
    limit: 'none',
    capH: 480,
    capFps: 24,
    encMs: 3.14,
    kbps: 612.2,
    cpuPct: 0,
  };
  const seen = { codec: 'video/VP8', hw: false, height: 360, fps: 15, decMs: 2.4, kbps: 301, dropPct: 0 };
  const power = {
    battery: 81,
    charging: false,
    lowPower: false,
    model: 'Phone X1',
    network: 'wifi',
    pressure: null,
    headroom: 0.42,
  } as const;
  expect(factsLine({ out, in: [seen] }, 'nominal', 0, 'standard', power, false)).toBe(
    'q standard | out h264 hw 480p24 cap 480p24 enc 3.1 kb 612 lim none cpu 0 | in vp8 sw 360p15 dec 2.4 kb 301 drop 0 | heat nominal step 0 | bat 81 chg 0 lp 0 | dev phone-x1 net wifi hr 0.42',
  );
  // One incoming picture already makes a line of nearly 190 characters. Three more parts of about
  // 40 each would pass the limit of 240, so they cannot all be written out in full.
  const many = factsLine({ out, in: [seen, seen, seen, seen] }, 'nominal', 0, 'standard', power, true);
  expect(many).toMatch(/^[a-z0-9 |.,:?-]{1,240}$/);
});
