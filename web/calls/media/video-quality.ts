/** In which quality people see each other: as they chose, and less of it while their phone grows warm. */
import { VIDEO_QUALITIES, type VideoQuality } from '#shared/vocabulary/calls.ts';
import type { PowerReading, ThermalState } from '#web/foundation/host/phone-calls.ts';
import type { Sending } from '../public/media-room.ts';

export type Capture = { width: number; height: number; frameRate: number };

export type VideoProfile = {
  /** What is asked of the camera. */
  capture: Capture;
  /** At most, in bits and frames a second. */
  encoding: { bitrate: number; frameRate: number };
  layers: Sending['layers'];
  /** Real pixels for each of the page's own. */
  pixelDensity: number;
};

const DEFAULT_QUALITY: VideoQuality = 'standard';

export const parseQuality = (text: string | null): VideoQuality | undefined =>
  VIDEO_QUALITIES.find((quality) => quality === text);

const profile = (
  width: number,
  height: number,
  frameRate: number,
  bitrate: number,
  layers: Sending['layers'],
): Omit<VideoProfile, 'pixelDensity'> => ({
  capture: { width, height, frameRate },
  encoding: { bitrate, frameRate },
  layers,
});

const ON_PHONES: Record<VideoQuality, Omit<VideoProfile, 'pixelDensity'>> = {
  standard: profile(848, 480, 24, 700_000, [180]),
  saver: profile(640, 360, 15, 350_000, [180]),
  high: profile(1280, 720, 30, 1_700_000, [180, 360]),
};
const ELSEWHERE: Record<VideoQuality, Omit<VideoProfile, 'pixelDensity'>> = {
  standard: profile(1280, 720, 30, 1_700_000, [180, 360]),
  saver: profile(640, 360, 15, 450_000, [180]),
  high: profile(1280, 720, 30, 1_700_000, [180, 360]),
};

export const videoProfile = (phone: boolean, quality: VideoQuality = DEFAULT_QUALITY): VideoProfile => ({
  ...(phone ? ON_PHONES : ELSEWHERE)[quality],
  pixelDensity: phone ? 2 : screenPixelDensity(globalThis.devicePixelRatio),
});

/** For documents and whiteboards: fewer and clearer pictures. */
export const sharpProfile = (phone: boolean): VideoProfile => ({
  ...(phone ? profile(1280, 720, 12, 1_200_000, [360]) : profile(1920, 1080, 15, 3_000_000, [360, 720])),
  pixelDensity: phone ? 2 : screenPixelDensity(globalThis.devicePixelRatio),
});

export const screenPixelDensity = (ratio: number): number =>
  Math.max(1.5, Number.isFinite(ratio) && ratio > 0 ? ratio : 1);

/** Whether somebody is shown so large that the best picture of them is worth its price. */
export const wantsHighLayer = (phone: boolean, width: number, height: number): boolean =>
  !phone && Math.max(width, height) >= 640;

export const storedSharp = (phone: boolean, text: string | null): boolean => !phone && text === '1';

/** 0: cool. */
export type HeatStep = 0 | 1 | 2 | 3;

const STEPS: Record<string, HeatStep> = { critical: 3, serious: 2, fair: 1 };

const thermalStep = (state: ThermalState | null, lowPower: boolean | null = false): HeatStep =>
  Math.max(STEPS[state ?? ''] ?? 0, lowPower ? 1 : 0) as HeatStep;

function headroomStep(headroom: number | null): HeatStep {
  if (headroom === null || !Number.isFinite(headroom)) return 0;
  if (headroom >= 1) return 2;
  return headroom >= 0.85 ? 1 : 0;
}

export function targetStep(
  thermal: ThermalState | null,
  power: Pick<PowerReading, 'lowPower' | 'pressure' | 'headroom' | 'network'> | null,
  quality: VideoQuality,
): HeatStep {
  const { lowPower = null, pressure = null, headroom = null, network = null } = power ?? {};
  return Math.max(
    thermalStep(thermal, lowPower),
    thermalStep(pressure),
    headroomStep(headroom),
    network === 'cell' && quality !== 'high' ? 1 : 0,
  ) as HeatStep;
}

const COOLING_MS = 60_000;

/** Up at once, and down one step for each minute. `belowMs`: how long the target has been lower. */
export function nextStep(current: HeatStep, target: HeatStep, belowMs: number): HeatStep {
  if (target >= current) return target;
  return (belowMs >= COOLING_MS ? current - 1 : current) as HeatStep;
}

const CAPS: Record<1 | 2, { lines: number; frameRate: number; bitrate: number }> = {
  1: { lines: 360, frameRate: 15, bitrate: 350_000 },
  2: { lines: 240, frameRate: 10, bitrate: 180_000 },
};

/** A warm phone captures and sends less. */
export function derate(video: VideoProfile, step: HeatStep): VideoProfile {
  if (step === 0) return video;
  const cap = CAPS[step === 1 ? 1 : 2];
  const { capture, encoding } = video;
  const height = Math.min(capture.height, cap.lines);
  const width = height === capture.height ? capture.width : Math.floor((height * 16) / 9 / 8) * 8;
  const frameRate = Math.min(capture.frameRate, cap.frameRate);
  return {
    ...video,
    capture: { width, height, frameRate },
    encoding: {
      bitrate: Math.min(encoding.bitrate, cap.bitrate),
      frameRate: Math.min(encoding.frameRate, cap.frameRate),
    },
  };
}

/** What a phone gets of the others' cameras. */
export type RemoteVideoMode = 'any' | 'low' | 'paused';

export function remoteVideoMode(step: HeatStep): RemoteVideoMode {
  if (step === 3) return 'paused';
  return step === 2 ? 'low' : 'any';
}

/** `codecs`: what the page can send. */
export const codecFor = (codecs: readonly { mimeType: string }[] | undefined): Sending['codec'] =>
  codecs?.some(({ mimeType }) => /^video\/h264$/i.test(mimeType)) ? 'h264' : 'vp8';
