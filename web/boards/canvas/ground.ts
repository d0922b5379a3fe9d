/** The paper under everything, with its grid of dots. It is painted with the tiles, so moving the view costs nothing. */
import type { Box } from '#shared/boards/item-geometry.ts';
import { paperPalette } from '#shared/boards/paint/colours.ts';

/** In board units. */
const DOT_PITCH = 22;
const DOT_RADIUS = 1.1;
/** In screen pixels: closer together, the dots would make the paper grey. */
const LEAST_PITCH = 14;

/** From far away only each second dot shows, or each fourth. */
function dotPitch(zoom: number): number {
  let pitch = DOT_PITCH;
  while (pitch * zoom < LEAST_PITCH) pitch *= 2;
  return pitch;
}

export function drawPaper(context: CanvasRenderingContext2D, { x, y, w, h }: Box, isDark: boolean): void {
  context.fillStyle = paperPalette(isDark).paper;
  context.fillRect(x, y, w, h);
}

/** `scale`: pixels per board unit. Thousands of dots are stamped, which is quicker than drawing each. */
export function drawDots(
  context: CanvasRenderingContext2D,
  area: Box,
  scale: number,
  dpr: number,
  isDark: boolean,
): void {
  const stamp = dotStamp(dpr, isDark);
  const pitch = dotPitch(scale / dpr);
  const half = stamp.width / 2;
  const { e, f } = context.getTransform();
  context.save();
  context.setTransform(1, 0, 0, 1, 0, 0);
  for (let y = Math.floor(area.y / pitch) * pitch; y <= area.y + area.h; y += pitch) {
    for (let x = Math.floor(area.x / pitch) * pitch; x <= area.x + area.w; x += pitch) {
      context.drawImage(stamp, Math.round(x * scale + e - half), Math.round(y * scale + f - half));
    }
  }
  context.restore();
}

const stamps = new Map<string, HTMLCanvasElement>();

function dotStamp(dpr: number, isDark: boolean): HTMLCanvasElement {
  const { dots } = paperPalette(isDark);
  const known = stamps.get(dots + dpr);
  if (known) return known;
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = Math.ceil(DOT_RADIUS * dpr) * 2;
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = dots;
    context.arc(canvas.width / 2, canvas.height / 2, DOT_RADIUS * dpr, 0, Math.PI * 2);
    context.fill();
  }
  stamps.set(dots + dpr, canvas);
  return canvas;
}
