/** What is drawn on the slides of a presentation. */
import type { SlideMark } from '../rules/marks.ts';

/** Corners as x and y in turn; `closed` leads back to the first one. */
export type Polyline = { pts: number[]; closed: boolean };

/** Half the angle between the strokes of an arrow's head. */
const HEAD_ANGLE = (28 * Math.PI) / 180;
const ELLIPSE_CORNERS = 48;

/** The straight lines of a shape; none of a mark that was drawn by hand. */
export function shapeSegments({ shape, pts, width }: SlideMark): Polyline[] {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = pts;
  const line = { pts: [x1, y1, x2, y2], closed: false };
  switch (shape) {
    case undefined:
      return [];
    case 'line':
      return [line];
    case 'arrow': {
      const length = Math.hypot(x2 - x1, y2 - y1);
      if (length === 0) return [line];
      const side = Math.min(length / 2, Math.max(12, 6 * width));
      const back = Math.atan2(y1 - y2, x1 - x2);
      const end = (angle: number) => [x2 + side * Math.cos(angle), y2 + side * Math.sin(angle)];
      const head = [...end(back + HEAD_ANGLE), x2, y2, ...end(back - HEAD_ANGLE)];
      return [line, { pts: head, closed: false }];
    }
    case 'rect': {
      const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
      const [top, bottom] = [Math.min(y1, y2), Math.max(y1, y2)];
      return [{ pts: [left, top, right, top, right, bottom, left, bottom], closed: true }];
    }
    case 'ellipse': {
      const corners = Array.from({ length: ELLIPSE_CORNERS }, (_, corner) => {
        const angle = (corner / ELLIPSE_CORNERS) * 2 * Math.PI;
        return [
          (x1 + x2) / 2 + (Math.abs(x2 - x1) / 2) * Math.cos(angle),
          (y1 + y2) / 2 + (Math.abs(y2 - y1) / 2) * Math.sin(angle),
        ];
      });
      return [{ pts: corners.flat(), closed: true }];
    }
    default:
      return shape satisfies never;
  }
}
