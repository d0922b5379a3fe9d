import type { CSSProperties, ReactNode } from 'react';
import style from './in-blocks.module.css';
import { BLOCK_LENGTH, linesIn, textBlocks, withFewMarks } from './text-blocks.ts';

/** Draws what people wrote. A long text stands in blocks that the browser lays out when they come into sight. */
export function inBlocks(text: string, draw: (text: string) => ReactNode): ReactNode {
  const shown = withFewMarks(text);
  if (shown.length <= BLOCK_LENGTH) return draw(shown);
  return textBlocks(shown).map((block, place) => (
    // oxlint-disable-next-line react/no-array-index-key -- blocks of a text have nothing but their places
    <span key={place} className={style.block} style={linesStyle(block)}>
      {draw(block)}
    </span>
  ));
}

const linesStyle = (block: string) =>
  ({ '--lines': linesIn(block.length, block.split('\n').length) }) as CSSProperties;
