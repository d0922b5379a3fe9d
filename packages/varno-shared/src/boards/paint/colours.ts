/** What boards are painted with. These are the colours of paper and ink, so they are the same in all themes. */
import type { BoardPerson } from '../../records/boards.ts';
import type { NoteColour } from '../../vocabulary/boards.ts';

export const NOTE_FILLS: Record<NoteColour, string> = {
  yellow: '#faedc2',
  pink: '#f9dfe6',
  green: '#daefe1',
  blue: '#dae8f5',
  orange: '#fbe2d0',
  purple: '#e7def8',
  white: '#ffffff',
  grey: '#ece8f0',
};

export const noteFill = (colour: string): string => NOTE_FILLS[colour as NoteColour] ?? NOTE_FILLS.yellow;

export const BOARD_INK = '#241b33';
export const BOARD_MUTED = '#5e566b';
export const BOARD_ACCENT = '#542f9c';

export const PEOPLE_PALETTE = [
  '#1d4e78',
  '#1e5b3a',
  '#7a3310',
  '#8a1f42',
  '#542f9c',
  '#0f6b6b',
  '#6b4a00',
  '#a1295c',
  '#3b5bdb',
  '#2f7d32',
  '#9a4d00',
  '#5e3a8c',
] as const;

export const personColour = (person: Pick<BoardPerson, 'colour'> | undefined): string =>
  PEOPLE_PALETTE[(person?.colour ?? 0) % PEOPLE_PALETTE.length] ?? PEOPLE_PALETTE[0];

export const framePalette = (dark: boolean) =>
  dark
    ? { ink: '#e6dcf7', outline: '#a59bc0', tint: 0.12 }
    : { ink: '#5e566b', outline: '#8f84a3', tint: 0.45 };

/** What everything lies on. */
export const paperPalette = (dark: boolean) =>
  dark ? { paper: '#1b1626', dots: '#3a3250' } : { paper: '#fbfaf7', dots: '#d9d1c3' };

/** Black ink is light on a dark page; every other colour stays. */
export const inkForTheme = (colour: string, dark: boolean): string =>
  dark && colour.toLowerCase() === '#111111' ? '#f1ecfa' : colour;
