/** A QR code in the product's look: dots, round corners, and a mark in the middle that the code can do without. */
import { create } from 'qrcode/lib/core/qrcode.js';

const QUIET_ZONE = 4;
const FINDER = 7;
/** Of the code's area. It may lose so much at the highest level of correction, and more. */
const qrMarkShare = 0.08;

const DOTS = ['#3a2670', '#241b33'] as const;
const SHAPES = '#542f9c';
const PAPER = '#ffffff';

type Place = { column: number; row: number };
type QrLayout = {
  /** Of the whole drawing, with the quiet zone around the code. */
  cells: number;
  finders: Place[];
  dots: Place[];
  mark: Place & { side: number };
};

/** Null when the text is too long for a code. */
export function qrLayout(text: string): QrLayout | null {
  let modules: { size: number; get: (row: number, column: number) => number };
  try {
    ({ modules } = create(text, { errorCorrectionLevel: 'H' }));
  } catch {
    return null;
  }
  const { size } = modules;
  const last = size - FINDER;
  const finders = [
    { column: 0, row: 0 },
    { column: last, row: 0 },
    { column: 0, row: last },
  ];
  const half = Math.floor(Math.sqrt(qrMarkShare) * size);
  const side = Math.max(3, half % 2 === 0 ? half - 1 : half);
  const start = Math.floor((size - side) / 2);
  const isUnderMark = (at: number) => at >= start - 1 && at <= start + side;
  const isIn = ({ column, row }: Place, at: Place) =>
    at.column >= column && at.column < column + FINDER && at.row >= row && at.row < row + FINDER;
  const dots: Place[] = [];
  for (let row = 0; row < size; row += 1) {
    for (let column = 0; column < size; column += 1) {
      const at = { column, row };
      const isHidden = isUnderMark(row) && isUnderMark(column);
      if (modules.get(row, column) && !isHidden && !finders.some((finder) => isIn(finder, at))) dots.push(at);
    }
  }
  return { cells: size + 2 * QUIET_ZONE, finders, dots, mark: { column: start, row: start, side } };
}

export function drawQr(
  paper: CanvasRenderingContext2D,
  size: number,
  { cells, finders, dots, mark }: QrLayout,
): void {
  const c = size / cells;
  const rounded = (fill: string | CanvasGradient, x: number, y: number, side: number, radius: number) => {
    paper.fillStyle = fill;
    paper.beginPath();
    paper.roundRect(x, y, side, side, radius);
    paper.fill();
  };
  const at = (place: number) => (place + QUIET_ZONE) * c;
  rounded(PAPER, 0, 0, size, 2.5 * c);

  const ink = paper.createLinearGradient(0, 0, size, size);
  ink.addColorStop(0, DOTS[0]);
  ink.addColorStop(1, DOTS[1]);
  paper.fillStyle = ink;
  paper.beginPath();
  for (const { column, row } of dots) {
    const [x, y] = [at(column) + c / 2, at(row) + c / 2];
    paper.moveTo(x + 0.425 * c, y);
    paper.arc(x, y, 0.425 * c, 0, Math.PI * 2);
  }
  paper.fill();

  for (const { column, row } of finders) {
    const [x, y] = [at(column), at(row)];
    rounded(SHAPES, x, y, 7 * c, 2.2 * c);
    rounded(PAPER, x + c, y + c, 5 * c, 1.5 * c);
    rounded(SHAPES, x + 2 * c, y + 2 * c, 3 * c, c);
  }

  const [x, y, side] = [at(mark.column), at(mark.row), mark.side * c];
  rounded(PAPER, x - c, y - c, side + 2 * c, 1.2 * c);
  rounded(SHAPES, x, y, side, 1.1 * c);
  paper.fillStyle = PAPER;
  paper.font = `800 ${0.78 * side}px system-ui, sans-serif`;
  paper.textAlign = 'center';
  paper.textBaseline = 'alphabetic';
  // The product's initial.
  paper.fillText('l', x + side / 2, y + 0.76 * side);
}
