/** What a person draws on a screenshot to show where the problem is. */

/** In pixels of the screenshot. */
export type Point = { x: number; y: number };
/** A line through its points; a single one is a dot. */
export type Stroke = readonly Point[];

export const reportMarkColour = '#ff2d2d';
const HALO_COLOUR = 'rgb(255 255 255 / 85%)';

export function drawReportMarks(
  surface: CanvasRenderingContext2D,
  screenshot: CanvasImageSource,
  width: number,
  height: number,
  strokes: readonly Stroke[],
): void {
  surface.drawImage(screenshot, 0, 0, width, height);
  surface.lineCap = 'round';
  surface.lineJoin = 'round';
  const thickness = Math.max(5, Math.round(width / 70));
  // All halos first, so that none lies over a mark.
  drawStrokes(surface, strokes, HALO_COLOUR, thickness + Math.max(2, thickness / 2));
  drawStrokes(surface, strokes, reportMarkColour, thickness);
}

function drawStrokes(
  surface: CanvasRenderingContext2D,
  strokes: readonly Stroke[],
  colour: string,
  thickness: number,
): void {
  surface.strokeStyle = colour;
  surface.lineWidth = thickness;
  for (const [first, ...others] of strokes) {
    if (!first) continue;
    surface.beginPath();
    surface.moveTo(first.x, first.y);
    // A line without any length would not be drawn.
    if (others.length === 0) surface.lineTo(first.x + 0.1, first.y);
    for (const { x, y } of others) surface.lineTo(x, y);
    surface.stroke();
  }
}

/** The screenshot with its marks as one JPEG. */
export async function flattenReportMarks(screenshot: Blob, strokes: readonly Stroke[]): Promise<Blob> {
  const picture = await createImageBitmap(screenshot);
  const { width, height } = picture;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const surface = canvas.getContext('2d');
  if (surface) drawReportMarks(surface, picture, width, height, strokes);
  picture.close();
  const marked = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.85));
  if (!surface || !marked) throw new Error('The marked screenshot could not be encoded.');
  return marked;
}
