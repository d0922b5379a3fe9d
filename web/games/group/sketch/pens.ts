/** The pens of Sketch & Guess. Their colours are the same on every screen, and so is the white paper. */
import type { SketchColourKey, SketchWidthKey } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';

export const sketchColours: Readonly<Record<SketchColourKey, { colour: string; name: Word }>> = {
  k: { colour: '#111111', name: wordKey('Black') },
  r: { colour: '#d32f2f', name: wordKey('Red') },
  g: { colour: '#2e7d32', name: wordKey('Green') },
  b: { colour: '#1565c0', name: wordKey('Blue') },
  y: { colour: '#f9a825', name: wordKey('Yellow') },
};

/** `width`: of the line, in the units of strokes. */
export const sketchWidths: Readonly<Record<SketchWidthKey, { width: number; name: Word }>> = {
  1: { width: 2, name: wordKey('Thin') },
  2: { width: 4, name: wordKey('Medium') },
  3: { width: 7, name: wordKey('Thick') },
};
