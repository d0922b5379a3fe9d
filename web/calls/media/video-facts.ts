/** How a call's video does on this device, in one line for whoever looks for the cause of a bad call. */

import type { VideoQuality } from '#shared/vocabulary/calls.ts';
import { inEnglish } from '#shared/words.ts';
import type { PowerReading, ThermalState } from '#web/foundation/host/phone-calls.ts';

export type VideoFacts = {
  /** The person's own camera. */
  out: {
    /**
     * Empty when the statistics name no codec; the line then shows `?`.
     */
    codec: string;
    /** By hardware, by software, or nobody knows. */
    hw: boolean | null;
    height: number | null;
    fps: number | null;
    /** Why the browser sends less than it might. */
    limit: string | null;
    capH: number | null;
    capFps: number | null;
    /**
     * Milliseconds of encoding per frame since the last reading, over all sent sizes together.
     */
    encMs: number | null;
    kbps: number | null;
    /**
     * The share of the time since the last reading in which the processor held the quality back.
     */
    cpuPct: number | null;
  } | null;
  /** The others' cameras. */
  in: {
    codec: string;
    hw: boolean | null;
    height: number | null;
    fps: number | null;
    decMs: number | null;
    kbps: number | null;
    dropPct: number | null;
  }[];
};

/** A row of the browser's statistics. */
export type StatsRow = Readonly<Record<string, unknown>> & { id: string; type: string };

const isNumber = (value: unknown): value is number => typeof value === 'number';

/** How much one value grew for each step of another one. */
export function rate(
  value: unknown,
  before: unknown,
  base: unknown,
  baseBefore: unknown,
  factor = 1,
): number | null {
  if (!isNumber(value) || !isNumber(base)) return null;
  // Without an earlier reading both values count from zero, which gives the average since the
  // beginning.
  const earlier = isNumber(before) ? before : 0;
  const baseEarlier = isNumber(baseBefore) ? baseBefore : 0;
  // A base that stood still would divide by zero, and a value that shrank belongs to a counter
  // that began anew. Neither gives a usable rate.
  if (base <= baseEarlier || value < earlier) return null;
  return ((value - earlier) / (base - baseEarlier)) * factor;
}

const HARDWARE = /videotoolbox|mediacodec|c2\.|omx\.|hardware|externaldecoder|externalencoder/;
const SOFTWARE = /libvpx|openh264|libaom|dav1d|ffmpeg|software/;

/**
 * The browser's own answer goes first. Otherwise the name decides, in lower case as the patterns
 * are: `libvpx` gives false, and an empty or unfamiliar name gives null.
 */
export function isHardware(powerEfficient: unknown, implementation: unknown): boolean | null {
  if (typeof powerEfficient === 'boolean') return powerEfficient;
  const name = typeof implementation === 'string' ? implementation.toLowerCase() : '';
  if (HARDWARE.test(name)) return true;
  return SOFTWARE.test(name) ? false : null;
}

const rounded = (value: unknown) => (isNumber(value) ? Math.round(value) : null);

type Rows = ReadonlyMap<string, StatsRow>;
/**
 * Sound has rows of the same types, so the kind has to be checked too.
 */
const of = (rows: Rows, ...types: string[]) =>
  [...rows.values()].filter(({ type, kind }) => types.includes(type) && kind === 'video');
function codecOf(rows: Rows, { codecId }: StatsRow): string {
  const codec = typeof codecId === 'string' ? rows.get(codecId)?.mimeType : undefined;
  return typeof codec === 'string' ? codec : '';
}

/** `earlier` holds the rows of the last reading by their ids, and takes these in. */
export function outgoingFacts(rows: Rows, earlier: Map<string, StatsRow>): VideoFacts['out'] {
  // A camera sent in several sizes at once has a row for each of them. Size, codec and limits come
  // from the highest one, while bytes, frames and encoding time are summed over all.
  const sent = of(rows, 'outbound-rtp');
  const [first] = sent;
  if (!first) return null;
  const highest = sent
    .filter(({ frameHeight }) => isNumber(frameHeight))
    .reduce((top, row) => (Number(row.frameHeight) > Number(top.frameHeight ?? 0) ? row : top), first);
  // A row without an earlier reading counts from zero, so its growth is everything since it began.
  const growth = (row: StatsRow, name: string) =>
    Number(row[name] ?? 0) - Number(earlier.get(row.id)?.[name] ?? 0);
  const grown = (name: string) => sent.reduce((sum, row) => sum + growth(row, name), 0);
  // Timestamps are in milliseconds. This is the time between two readings of the highest row, by
  // which the bytes of all rows are divided.
  const seconds = growth(highest, 'timestamp') / 1000;
  // Example: 60 more frames and 0.3 s more encoding time make 5 ms a frame. Without new frames
  // there is no value.
  const frames = grown('framesEncoded');
  const limited = (row: StatsRow | undefined) =>
    (row?.qualityLimitationDurations ?? {}) as Record<string, number>;
  const [now, before] = [limited(highest), limited(earlier.get(highest.id))];
  const grew = (reason: string) => (now[reason] ?? 0) - (before[reason] ?? 0);
  // The durations of all reasons, `none` included, add up to the time that passed. If `none` grew
  // by 3 s and `cpu` by 1 s, the processor's share is 25 percent.
  const limitedTime = Object.keys(now).reduce((sum, reason) => sum + grew(reason), 0);
  const [source] = of(rows, 'media-source');
  const facts = {
    codec: codecOf(rows, highest),
    hw: isHardware(highest.powerEfficientEncoder, highest.encoderImplementation),
    height: rounded(highest.frameHeight),
    fps: rounded(highest.framesPerSecond),
    limit: typeof highest.qualityLimitationReason === 'string' ? highest.qualityLimitationReason : null,
    capH: source ? rounded(Math.max(Number(source.width ?? 0), Number(source.height ?? 0)) || null) : null,
    capFps: rounded(source?.framesPerSecond),
    encMs: frames > 0 ? (grown('totalEncodeTime') / frames) * 1000 : null,
    // Before the first reading, nobody knows since when it has been sent.
    kbps: seconds > 0 && earlier.has(highest.id) ? (grown('bytesSent') * 8) / seconds / 1000 : null,
    cpuPct: limitedTime > 0 ? (grew('cpu') / limitedTime) * 100 : null,
  };
  // Only after the facts are worked out, as each growth above is measured against the rows of the
  // last reading.
  for (const row of sent) earlier.set(row.id, row);
  return facts;
}

/**
 * Reads the first video row only, and gives an empty list when there is none.
 */
export function incomingFacts(rows: Rows, earlier: Map<string, StatsRow>): VideoFacts['in'] {
  const [row] = of(rows, 'inbound-rtp');
  if (!row) return [];
  // Has to be fetched before the new row takes its place, or nothing would ever seem to grow.
  const before = earlier.get(row.id);
  earlier.set(row.id, row);
  const perFrame = rate(
    row.totalDecodeTime,
    before?.totalDecodeTime,
    row.framesDecoded,
    before?.framesDecoded,
  );
  // Bits per millisecond are kilobits per second: 125,000 more bytes in 1000 ms, times 8, make
  // 1000. Without an earlier row there is no `kbps`, while the times per frame and the drops then
  // cover everything since the beginning.
  return [
    {
      codec: codecOf(rows, row),
      hw: isHardware(row.powerEfficientDecoder, row.decoderImplementation),
      height: rounded(row.frameHeight),
      fps: rounded(row.framesPerSecond),
      decMs: perFrame === null ? null : perFrame * 1000,
      kbps: before ? rate(row.bytesReceived, before.bytesReceived, row.timestamp, before.timestamp, 8) : null,
      dropPct: rate(
        row.framesDropped,
        before?.framesDropped,
        row.framesReceived,
        before?.framesReceived,
        100,
      ),
    },
  ];
}

/**
 * The cut falls at the end, so the device and the battery are lost before the video is.
 */
const LONGEST_LINE = 240;

/**
 * `video/H264` becomes `h264`. What is left without a letter or digit becomes `?`, so the field is
 * never blank.
 */
const shortCodec = (codec: string) =>
  codec
    .replace(/^video\//i, '')
    .toLowerCase()
    .replace(/[^a-z\d]/g, '')
    .slice(0, 6) || '?';
const chip = (hw: boolean | null) => (hw === null ? '?' : hw ? 'hw' : 'sw');
/**
 * 720 and 30 give `720p30`; an unknown number shows as `?`.
 */
const size = (height: number | null, fps: number | null) => `${height ?? '?'}p${fps ?? '?'}`;
/** A value that nobody knows leaves its label out too. */
const part = (label: string, value: number | null, digits = 0) =>
  value !== null && Number.isFinite(value) ? ` ${label} ${value.toFixed(digits)}` : '';
const flag = (value: boolean | null) => (value === null ? '?' : value ? '1' : '0');

export function factsLine(
  { out, in: incoming }: VideoFacts,
  thermal: ThermalState | null,
  step: number,
  quality: VideoQuality,
  power: PowerReading | null,
  sharp: boolean,
): string {
  const sent =
    out &&
    [
      `out ${shortCodec(out.codec)} ${chip(out.hw)} ${size(out.height, out.fps)}`,
      out.capH === null && out.capFps === null ? '' : ` cap ${size(out.capH, out.capFps)}`,
      part('enc', out.encMs, 1),
      part('kb', out.kbps),
      ` lim ${
        out.limit
          ?.toLowerCase()
          .replace(/[^a-z]/g, '')
          .slice(0, 9) || '?'
      }`,
      part('cpu', out.cpuPct),
    ].join('');
  // Three are enough to compare, and more would push the rest out of the line.
  const received = incoming
    .slice(0, 3)
    .map(
      ({ codec, hw, height, fps, decMs, kbps, dropPct }) =>
        `${shortCodec(codec)} ${chip(hw)} ${size(height, fps)}${part('dec', decMs, 1)}${part('kb', kbps)}${part('drop', dropPct)}`,
    );
  const parts = [
    `q ${quality}`,
    sent ?? 'out none',
    `in ${received.join(inEnglish(', ')) || 'none'}`,
    `heat ${thermal ?? '?'} step ${step}`,
  ];
  if (power) {
    const { battery, charging, lowPower, model, network, pressure, headroom } = power;
    // Only letters, digits, commas, dots and hyphens stay, so a model can bring in neither a space
    // nor the ` | ` between the parts: `Some Phone (5G)` becomes `some-phone-5g`.
    const device = (model ?? '')
      .toLowerCase()
      .replaceAll(' ', '-')
      .replace(/[^a-z\d,.-]/g, '')
      .slice(0, 20);
    parts.push(
      `bat ${battery ?? '?'} chg ${flag(charging)} lp ${flag(lowPower)}`,
      `dev ${device || '?'} net ${network ?? '?'}${pressure ? ` cp ${pressure}` : ''}${part('hr', headroom, 2)}${sharp ? ' sh 1' : ''}`,
    );
  }
  return parts.join(' | ').slice(0, LONGEST_LINE);
}
