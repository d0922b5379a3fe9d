/** Marks written into a copy of what they were drawn on. Import it on demand: it brings the writer of PDFs along. */
import {
  appendBezierCurve,
  closePath,
  degrees,
  LineCapStyle,
  LineJoinStyle,
  lineTo,
  moveTo,
  PDFDocument,
  type PDFOperator,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  setGraphicsState,
  setLineCap,
  setLineJoin,
  setLineWidth,
  setStrokingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import type { SlideMark } from '#shared/rules/marks.ts';
import { shapeSegments } from '#shared/vocabulary/presentation-model.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { lockedPdf } from '../../failure-text.ts';
import {
  hexToRgb,
  MARK_FIRST_BASELINE,
  MARK_FONT,
  MARK_LINE_HEIGHT,
  type MapPoint,
  markedUpName,
  measureNote,
  type PageMark,
  polyPath,
  smoothMarkPath,
  type TextMark,
} from './marks.ts';
import type { PdfPages } from './pdf.ts';

/** How a page lies in its file: `viewport` of a `PageSource`. */
export type PageMap = { rotation: number; convertToPdfPoint: (x: number, y: number) => number[] };

const MAX_PICTURE_PIXELS = 16_000_000;
const JPEG_QUALITY = 0.92;
const NOTE_SCALE = 4;

/** A copy of the PDF with the marks drawn into its pages. The marks stay sharp at every size. */
export async function writePdfMarks(
  bytes: ArrayBuffer,
  maps: readonly PageMap[],
  marks: readonly PageMark[],
  name: string,
): Promise<File> {
  const document = await PDFDocument.load(bytes, { updateMetadata: false }).catch(() => {
    throw lockedPdf();
  });
  const byPage = Map.groupBy(marks, ({ page }) => page);
  for (const [index, page] of document.getPages().entries()) {
    const map = maps[index];
    const ofPage = byPage.get(index);
    // The pictures of all notes at once could take all the memory.
    if (map && ofPage) await drawOnPage(document, page, map, ofPage);
  }
  const file = await document.save();
  return new File([file], markedUpName(name, 'pdf'), { type: 'application/pdf' });
}

/** What the page has already lies between a saved and a restored drawing state: the library sees to it. */
async function drawOnPage(
  document: PDFDocument,
  page: PDFPage,
  place: PageMap,
  marks: readonly PageMark[],
): Promise<void> {
  const map: MapPoint = (x, y) => {
    const [pdfX = 0, pdfY = 0] = place.convertToPdfPoint(x, y);
    return [pdfX, pdfY];
  };
  const [origin, beside] = [map(0, 0), map(1, 0)];
  /** Some files count in units of their own. */
  const unit = Math.hypot(beside[0] - origin[0], beside[1] - origin[1]);
  page.pushOperators(pushGraphicsState(), setLineJoin(LineJoinStyle.Round));
  for (const mark of marks) {
    if (mark.kind === 'text') {
      // Later marks lie over earlier ones.
      const { png, w, h } = await noteImage(mark);
      const image = await document.embedPng(png);
      const [x, y] = map(mark.x, mark.y + h);
      page.drawImage(image, { x, y, width: w * unit, height: h * unit, rotate: degrees(place.rotation) });
    } else {
      const isInk = mark.kind === 'ink';
      const path = isInk ? smoothMarkPath(mark.pts, map) : polyPath(mark.pts, mark.closed, map);
      const opacity = page.node.newExtGState(
        'Mark',
        document.context.obj({ Type: 'ExtGState', CA: mark.alpha }),
      );
      page.pushOperators(
        pushGraphicsState(),
        setGraphicsState(opacity),
        setStrokingRgbColor(...hexToRgb(mark.color)),
        setLineWidth(mark.width * unit),
        setLineCap(isInk ? LineCapStyle.Round : LineCapStyle.Butt),
        ...(isInk ? [] : [setLineJoin(LineJoinStyle.Miter)]),
        ...pathOperators(path),
        stroke(),
        popGraphicsState(),
      );
    }
  }
  page.pushOperators(popGraphicsState());
}

/** Path data of moves, lines and curves as a PDF knows them: its curves have two control points. */
function pathOperators(path: string): PDFOperator[] {
  let [x, y] = [0, 0];
  return path.split(/ (?=[A-Z])/).map((command) => {
    const [name, ...numbers] = command.split(' ');
    const [a = 0, b = 0, c = a, d = b] = numbers.map(Number);
    const from = [x, y] as const;
    if (name !== 'Z') [x, y] = [c, d];
    if (name === 'M') return moveTo(x, y);
    if (name === 'L') return lineTo(x, y);
    if (name === 'Z') return closePath();
    const towards = (start: number, control: number) => start + (2 / 3) * (control - start);
    return appendBezierCurve(towards(from[0], a), towards(from[1], b), towards(x, a), towards(y, b), x, y);
  });
}

/** The note as a PNG, and its size in the page's units: no font has to be in the file. */
async function noteImage(note: TextMark): Promise<{ png: ArrayBuffer; w: number; h: number }> {
  const { w, h, lines } = measureNote(note);
  const canvas = new OffscreenCanvas(Math.ceil(w * NOTE_SCALE) + 2, Math.ceil(h * NOTE_SCALE) + 2);
  const surface = canvas.getContext('2d');
  surface?.scale(NOTE_SCALE, NOTE_SCALE);
  if (surface) drawNote(surface, { ...note, x: 0, y: 0 }, lines);
  try {
    const png = await canvas.convertToBlob({ type: 'image/png' });
    return { png: await png.arrayBuffer(), w: canvas.width / NOTE_SCALE, h: canvas.height / NOTE_SCALE };
  } catch {
    throw new UserError(translate('The text could not be drawn.'));
  }
}

type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

function drawNote(surface: Surface, { color, size, x, y }: TextMark, lines: readonly string[]): void {
  surface.fillStyle = color;
  surface.font = `${size}px ${MARK_FONT}`;
  surface.textBaseline = 'alphabetic';
  lines.forEach((line, index) => {
    surface.fillText(line, x, y + size * (MARK_FIRST_BASELINE + index * MARK_LINE_HEIGHT));
  });
}

const SEE_THROUGH = ['image/png', 'image/gif', 'image/webp'];

/** A copy of the picture with the marks painted on it. `type` is the picture's own. */
export async function writePictureMarks(
  picture: CanvasImageSource,
  width: number,
  height: number,
  marks: readonly PageMark[],
  name: string,
  type: string,
): Promise<File> {
  const scale = Math.min(1, Math.sqrt(MAX_PICTURE_PIXELS / (width * height)));
  const canvas = new OffscreenCanvas(Math.round(width * scale), Math.round(height * scale));
  const surface = canvas.getContext('2d');
  const isSeeThrough = SEE_THROUGH.includes(type);
  if (surface) {
    surface.fillStyle = 'white';
    if (!isSeeThrough) surface.fillRect(0, 0, canvas.width, canvas.height);
    surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
    surface.scale(scale, scale);
    surface.lineCap = 'round';
    surface.lineJoin = 'round';
    for (const mark of marks) paint(surface, mark);
  }
  const [ending, copyType] = isSeeThrough ? ['png', 'image/png'] : ['jpg', 'image/jpeg'];
  const copy = await canvas.convertToBlob({ type: copyType, quality: JPEG_QUALITY }).catch(() => {
    throw new UserError(translate('The picture could not be saved.'));
  });
  // Browsers keep the pixels of a canvas for long after it is gone.
  Object.assign(canvas, { width: 0, height: 0 });
  return new File([copy], markedUpName(name, ending), { type: copyType });
}

function paint(surface: Surface, mark: PageMark): void {
  if (mark.kind === 'text') return drawNote(surface, mark, mark.text.split('\n'));
  surface.globalAlpha = mark.alpha;
  surface.strokeStyle = mark.color;
  surface.lineWidth = mark.width;
  const path = mark.kind === 'ink' ? smoothMarkPath(mark.pts) : polyPath(mark.pts, mark.closed);
  surface.stroke(new Path2D(path));
  surface.globalAlpha = 1;
  return undefined;
}

/** A copy of a presented PDF with what was drawn on its slides. `doc`: the same PDF, open; `state`: the presentation's. */
export async function markedUpSlides(
  bytes: ArrayBuffer,
  doc: Pick<PdfPages, 'count' | 'read'>,
  state: { marks: Readonly<Record<string, readonly SlideMark[]>> },
  name: string,
): Promise<File> {
  const drawn = Object.entries(state.marks)
    .map(([slide, marks]) => ({ slide: Number(slide), marks }))
    .filter(({ slide }) => slide < doc.count);
  const pages = await Promise.all(drawn.map(({ slide }) => doc.read(slide)));
  const maps: PageMap[] = [];
  for (const [place, { slide }] of drawn.entries()) {
    const map = pages[place]?.viewport;
    if (map) maps[slide] = map;
  }
  const marks = drawn.flatMap(({ slide, marks }) => marks.flatMap((mark) => asPageMarks(mark, slide)));
  return writePdfMarks(bytes, maps, marks, name);
}

function asPageMarks(mark: SlideMark, page: number): PageMark[] {
  const { id, color, width, alpha, pts, shape } = mark;
  if (!shape) return [{ kind: 'ink', id, page, color, width, alpha, pts }];
  return shapeSegments(mark).map((line) => ({ kind: 'poly', page, color, width, alpha, ...line }));
}
