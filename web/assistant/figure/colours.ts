import { wordKey } from '#shared/words.ts';

/** The figure looks the same in every theme. */
export const mascotColours = {
  body: '#8f6be0',
  shine: '#b79cf4',
  feet: '#6c4abf',
  arms: '#7b57d0',
  cheeks: '#ff9dbb',
  ink: '#2b1d40',
  muted: '#a9a3b8',
  white: '#ffffff',
  /** White that can be seen on white. */
  fluff: '#ebe3fd',
  red: '#e5484d',
  pink: '#ff7fa8',
  orange: '#f58a33',
  yellow: '#ffd24a',
  straw: '#f3d9a0',
  green: '#46a171',
  blue: '#4c8df6',
  /** Of the bulb on its head, which tells what Sibbo is doing. */
  lights: {
    listening: { colour: '#ff5a6e', label: wordKey('Listening') },
    paused: { colour: '#a9a3b8', label: wordKey('Paused') },
    ready: { colour: '#ffd24a', label: wordKey('Ready') },
    thinking: { colour: '#c9b8ff', label: wordKey('Thinking') },
  },
} as const;

export type FigureLight = keyof typeof mascotColours.lights;

/** While it is ready and its face is unsure. */
export const unsureLightColour = '#ffb547';

export const lightColour = (light: FigureLight, face: string): string =>
  light === 'ready' && face === 'unsure' ? unsureLightColour : mascotColours.lights[light].colour;
