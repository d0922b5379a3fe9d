/*
 * Draws a tiny sketch of a board format: a fixed grid for a classroom or a calendar, and for other
 * formats one box per frame on the first page of the template, or a plus sign where there is none.
 */
import { Plus } from 'lucide-react';
import { boardTemplates } from '#shared/boards/templates.ts';
import type { BoardFormat } from '#shared/vocabulary/boards.ts';
import style from './format-preview.module.css';

const DAYS = 35;
const DESKS = 12;

const boxes = (count: number) => Array.from({ length: count }, (_, place) => <i key={place} />);

/** What a new board of the format looks like, very small. */
export function FormatPreview({ format }: { format: BoardFormat }) {
  // A template without a first page counts as 0 frames, which leads to the blank sketch.
  const frames = boardTemplates[format].pages[0]?.items.filter(({ kind }) => kind === 'frame').length ?? 0;
  if (format === 'classroom') {
    return (
      <span className={style.classroom} aria-hidden="true">
        <b />
        {boxes(DESKS)}
      </span>
    );
  }
  if (format === 'calendar') {
    return (
      <span className={style.calendar} aria-hidden="true">
        {boxes(DAYS)}
      </span>
    );
  }
  return (
    <span className={frames > 0 ? style.columns : style.blank} aria-hidden="true">
      {frames > 0 ? boxes(frames) : <Plus />}
    </span>
  );
}
