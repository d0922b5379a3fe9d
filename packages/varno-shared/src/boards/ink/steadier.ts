import type { StrokePoint } from './stroke.ts';

/** Takes the trembling out of a hand: the line follows the pen on a short leash. */
export type PenSteadier = { add: (x: number, y: number, pressure: number) => StrokePoint | null };

export function newSteadier(radius: number, pull: number): PenSteadier {
  let steady: StrokePoint | undefined;
  return {
    add(x, y, p) {
      if (!steady) {
        steady = { x, y, p };
        return steady;
      }
      const [dx, dy] = [x - steady.x, y - steady.y];
      const distance = Math.hypot(dx, dy);
      if (distance <= radius) return null;
      const step = ((distance - radius) / distance) * pull;
      steady = { x: steady.x + dx * step, y: steady.y + dy * step, p: (steady.p + p) / 2 };
      return steady;
    },
  };
}

/** `neat`: the person wants help with writing. */
export const makeSteadier = (zoom: number, neat: boolean): PenSteadier =>
  newSteadier((neat ? 2.5 : 0.75) / Math.max(zoom, 0.01), neat ? 0.5 : 0.75);

export const softenPressure = (pressure: number): number => 0.5 + (pressure - 0.5) * 0.5;
