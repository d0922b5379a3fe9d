/**
 * Items as patches of colour, as one sees them from far away. Thousands are there within a moment, while painting them as they
 * are takes a second, and much longer on a computer that is busy.
 */
import { framePalette, inkForTheme, noteFill } from '#shared/boards/paint/colours.ts';
import type { ItemDrawOptions } from '#shared/boards/paint/paint-item.ts';
import type { BoardItem } from '#shared/records/boards.ts';

/** Of a stroke, each so many points are enough. */
const STEP = 4;

/** `scale`: pixels per board unit. */
export function sketchItem(
  paper: CanvasRenderingContext2D,
  item: BoardItem,
  scale: number,
  { onlyWorkOf, dark = false }: ItemDrawOptions,
): void {
  const { x, y, w, h, rot } = item;
  paper.save();
  if (onlyWorkOf && item.createdBy !== onlyWorkOf) paper.globalAlpha = 0.15;
  if (rot) {
    paper.translate(x + w / 2, y + h / 2);
    paper.rotate((rot * Math.PI) / 180);
    paper.translate(-x - w / 2, -y - h / 2);
  }
  // What is thinner than a pixel cannot be seen.
  const stroke = (colour: string, width: number) => {
    paper.strokeStyle = colour;
    paper.lineWidth = Math.max(width, 1 / scale);
  };
  const fill = (colour: string) => {
    paper.fillStyle = colour;
    paper.fillRect(x, y, w, h);
  };
  if (item.kind === 'note') fill(noteFill(item.data.colour));
  else if (item.kind === 'ink') {
    const { colour, width, points } = item.data;
    stroke(inkForTheme(colour, dark), width);
    paper.beginPath();
    for (let at = 0; at < points.length; at += 3 * STEP) {
      paper.lineTo(x + (points[at] ?? 0), y + (points[at + 1] ?? 0));
    }
    paper.stroke();
  } else if (item.kind === 'shape') {
    if (item.data.fill) fill(noteFill(item.data.fill));
    stroke(inkForTheme(item.data.colour, dark), item.data.width);
    paper.strokeRect(x, y, w, h);
  } else if (item.kind === 'frame') {
    stroke(framePalette(dark).outline, 2);
    paper.strokeRect(x, y, w, h);
  } else if (item.kind === 'text') {
    paper.globalAlpha *= 0.3;
    fill(inkForTheme(item.data.colour, dark));
  } else fill('#efebf4');
  paper.restore();
}
