/** What others do right now: their pointers, and the strokes that they are drawing. */
import type { BoardPerson, LiveInk } from '../../records/boards.ts';
import { boardToScreen, type Viewport } from '../view.ts';
import { personColour } from './colours.ts';
import { drawInk } from './paint-ink.ts';
import { drawLabel, textWidth } from './paint-text.ts';
import { fillRounded, type Paper } from './paper.ts';

/** Strokes that still grow are drawn anew with each piece, so they are no finer than the screen, in its pixels. */
const FINEST = 2;

/**
 * Pointers go by the id of their person; places and points are in board units.
 */
export type LivePresence = {
  cursors: ReadonlyMap<string, { pageId: string; x: number; y: number }>;
  inks: ReadonlyMap<string, LiveInk & { personId: string }>;
};

export function drawPresence(
  paper: Paper,
  live: LivePresence,
  view: Viewport,
  people: readonly BoardPerson[],
  pageId: string | null,
  {
    dpr = 1,
    namesHidden = false,
    dark = false,
  }: { dpr?: number; namesHidden?: boolean; dark?: boolean } = {},
): void {
  // Strokes are painted in board units first, and pointers over them.
  const scale = view.z * dpr;
  paper.setTransform(scale, 0, 0, scale, -view.x * scale, -view.y * scale);
  for (const ink of live.inks.values()) {
    if (ink.pageId !== pageId || ink.done) continue;
    // The points already count from the page's origin, so there is no shift. At zoom 0.5 details
    // below 4 board units are left out.
    drawInk(paper, ink.tool, ink.colour, ink.width, ink.points, 0, 0, dark, FINEST / view.z);
  }
  for (const [personId, cursor] of live.cursors) {
    if (cursor.pageId !== pageId) continue;
    const { x, y } = boardToScreen(view, cursor.x, cursor.y);
    // Puts the origin on the pointer's spot and leaves the zoom out, so that pointers and names
    // keep their size on screen.
    paper.setTransform(dpr, 0, 0, dpr, x * dpr, y * dpr);
    drawPointer(
      paper,
      people.find(({ id }) => id === personId),
      namesHidden,
    );
  }
  paper.setTransform(1, 0, 0, 1, 0, 0);
}

function drawPointer(paper: Paper, person: BoardPerson | undefined, namesHidden: boolean): void {
  const colour = personColour(person);
  paper.fillStyle = colour;
  paper.strokeStyle = '#ffffff';
  paper.lineWidth = 1.5;
  paper.beginPath();
  // The tip is the origin, which is the exact spot pointed at.
  paper.moveTo(0, 0);
  paper.lineTo(14, 7);
  paper.lineTo(7.5, 9);
  paper.lineTo(5, 16);
  paper.closePath();
  paper.fill();
  paper.stroke();
  if (namesHidden || !person?.name) return;
  // Leaves 8 on either side of the name: the badge begins at 14, the text at 22.
  const width = textWidth(paper, person.name, 700, 12) + 16;
  fillRounded(paper, { x: 14, y: 16, w: width, h: 22 }, 8, colour);
  drawLabel(paper, person.name, 22, 27, { weight: 700, size: 12, colour: '#ffffff' });
}
