/** What a board can start from. */
export const boardFormats = [
  'blank',
  'minutes',
  'retro',
  'kanban',
  'strategic',
  'warmup',
  'calendar',
  'classroom',
] as const;
export type BoardFormat = (typeof boardFormats)[number];
