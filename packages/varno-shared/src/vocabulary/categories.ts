/*
 * Lists the colours a category can have, with a label that the record type demands for each, and
 * the length limit for category names.
 */
import { type Word, wordKey } from '../words.ts';

export const CATEGORY_COLOURS = ['plum', 'blue', 'green', 'amber', 'red', 'teal', 'grey'] as const;
export type CategoryColour = (typeof CATEGORY_COLOURS)[number];

export const CATEGORY_COLOUR_LABELS: Record<CategoryColour, Word> = {
  plum: wordKey('Plum'),
  blue: wordKey('Blue'),
  green: wordKey('Green'),
  amber: wordKey('Amber'),
  red: wordKey('Red'),
  teal: wordKey('Teal'),
  grey: wordKey('Grey'),
};

export const CATEGORY_NAME_MAX = 40;
