/** How the app can look. Names and descriptions of the themes stay English in every language. */

import { inEnglish } from '../words.ts';

/**
 * `as const` keeps each id as a literal, so `ThemeId` and `THEME_IDS` both follow from this list
 * and a theme added here reaches them without another edit.
 */
export const THEMES = [
  {
    id: 'ivory',
    label: inEnglish('Ivory'),
    description: inEnglish('Warm and light, with a deep plum sidebar. The default.'),
    dark: false,
  },
  {
    id: 'linen',
    label: inEnglish('Linen'),
    description: inEnglish('A little warmer, like good paper.'),
    dark: false,
  },
  {
    id: 'sage',
    label: inEnglish('Sage'),
    description: inEnglish('Soft green. Restful on long days.'),
    dark: false,
  },
  {
    id: 'mist',
    label: inEnglish('Mist'),
    description: inEnglish('Cool and quiet, with a navy sidebar.'),
    dark: false,
  },
  {
    id: 'evening',
    label: inEnglish('Evening'),
    description: inEnglish('Warm dark for late hours.'),
    dark: true,
  },
  { id: 'ink', label: inEnglish('Ink'), description: inEnglish('Full dark, the least glare.'), dark: true },
  {
    id: 'glass',
    label: inEnglish('Glass'),
    description: inEnglish('Our liquid glass. Light, clear and layered.'),
    dark: false,
  },
  {
    id: 'glassnight',
    label: inEnglish('Glass Night'),
    description: inEnglish('Liquid glass, smoked for evenings.'),
    dark: true,
  },
] as const;

export type ThemeId = (typeof THEMES)[number]['id'];
/**
 * Keeps the order of THEMES. It exists at run time, where the type `ThemeId` does not, so code can
 * test an unknown string against it.
 */
export const THEME_IDS: readonly ThemeId[] = THEMES.map(({ id }) => id);

/**
 * This list and the two below serve twice: as values at run time and as the source of the unions
 * in `AppearancePrefs`. Without `as const` those unions would widen to `string`.
 */
export const TEXT_SIZES = ['normal', 'large', 'larger'] as const;
export const DENSITIES = ['comfortable', 'compact'] as const;
export const MOTIONS = ['gentle', 'still'] as const;

export type AppearancePrefs = {
  theme: ThemeId;
  /** Show a light theme's dark sister while the device is in dark mode. */
  followDevice: boolean;
  textSize: (typeof TEXT_SIZES)[number];
  density: (typeof DENSITIES)[number];
  motion: (typeof MOTIONS)[number];
};
