import type { ReactNode } from 'react';
import style from './in-blocks.module.css';
import { BLOCK_LENGTH, textBlocks, withFewMarks } from './text-blocks.ts';

/** Draws what people wrote. A long text stands in blocks that the browser lays out when they come into sight. */
export function inBlocks(text: string, draw: (text: string) => ReactNode): ReactNode {
  const shown = withFewMarks(text);
  if (shown.length <= BLOCK_LENGTH) return draw(shown);
  return textBlocks(shown).map((block, place) => (
    // oxlint-disable-next-line react/no-array-index-key -- blocks of a text have nothing but their places
    <span key={place} className={style.block}>
      {draw(block)}
    </span>
  ));
}
