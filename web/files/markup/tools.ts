import { Eraser, Highlighter, type LucideIcon, Pen, Type } from 'lucide-react';
import { type Word, wordKey } from '#shared/words.ts';

type MarkupTool = 'pen' | 'highlight' | 'text' | 'eraser';

export const MARKUP_TOOLS: readonly { tool: MarkupTool; name: Word; Icon: LucideIcon }[] = [
  { tool: 'pen', name: wordKey('Pen'), Icon: Pen },
  { tool: 'highlight', name: wordKey('Highlighter'), Icon: Highlighter },
  { tool: 'text', name: wordKey('Text'), Icon: Type },
  { tool: 'eraser', name: wordKey('Eraser'), Icon: Eraser },
];

/** In pixels of the screen where the page's whole width is in sight. */
export const MARK_SIZES: readonly { name: Word; pixels: number }[] = [
  { name: wordKey('Thin'), pixels: 2 },
  { name: wordKey('Medium'), pixels: 4 },
  { name: wordKey('Thick'), pixels: 8 },
];

/** What is drawn next. */
export type Pencil = { tool: MarkupTool; color: string; pixels: number };
