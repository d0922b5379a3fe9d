/**
 * What the painters need to draw on: a browser's 2D canvas has it, and so does whatever draws boards elsewhere. The
 * painters count in board units; the transform is set by whoever calls them.
 */
export type Paper = {
  save(): void;
  restore(): void;
  setTransform(a: number, b: number, c: number, d: number, e: number, f: number): void;
  translate(x: number, y: number): void;
  rotate(radians: number): void;
  scale(x: number, y: number): void;
  beginPath(): void;
  closePath(): void;
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  arc(x: number, y: number, radius: number, start: number, end: number): void;
  ellipse(x: number, y: number, rx: number, ry: number, turn: number, start: number, end: number): void;
  roundRect(x: number, y: number, w: number, h: number, radius: number): void;
  fill(): void;
  stroke(): void;
  clip(): void;
  fillRect(x: number, y: number, w: number, h: number): void;
  fillText(text: string, x: number, y: number): void;
  measureText(text: string): { width: number };
  drawImage(image: never, x: number, y: number, w: number, h: number): void;
  setLineDash(lengths: number[]): void;
  font: string;
  globalAlpha: number;
  lineWidth: number;
  shadowBlur: number;
  shadowOffsetY: number;
  shadowColor: string;
  // Canvases read more from these than texts.
  fillStyle: unknown;
  strokeStyle: unknown;
  lineCap: string;
  lineJoin: string;
  textAlign: string;
  textBaseline: string;
  direction: string;
};

const FULL_TURN = Math.PI * 2;

export function circle(paper: Paper, x: number, y: number, radius: number): void {
  paper.moveTo(x + radius, y);
  paper.arc(x, y, radius, 0, FULL_TURN);
}

export function fillRounded(
  paper: Paper,
  box: { x: number; y: number; w: number; h: number },
  radius: number,
  colour: string,
): void {
  paper.fillStyle = colour;
  paper.beginPath();
  paper.roundRect(box.x, box.y, box.w, box.h, radius);
  paper.fill();
}

/** A shadow below what is drawn next. Shadows know no transform, so they need the pixels per unit. */
export function castShadow(paper: Paper, colour: string, blur: number, down: number, scale: number): void {
  // What is smaller than this costs time and is not seen.
  if (blur * scale < 2) return;
  paper.shadowColor = colour;
  paper.shadowBlur = blur * scale;
  paper.shadowOffsetY = down * scale;
}

export function endShadow(paper: Paper): void {
  paper.shadowColor = 'transparent';
  paper.shadowBlur = 0;
  paper.shadowOffsetY = 0;
}
