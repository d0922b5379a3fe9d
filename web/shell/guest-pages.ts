import { matchPath } from 'react-router';
import { pages } from './features.ts';

/** Below `/app`: the shell's own, and those of features. */
const OPEN_TO_GUESTS = [
  '',
  'home',
  'you',
  'new-organization',
  ...pages.filter(({ guests }) => guests).map(({ path }) => path),
];

/** Whether a guest of an organization may open the page at this path. */
export const isOpenToGuests = (pathname: string): boolean =>
  OPEN_TO_GUESTS.some((path) => matchPath(`/app/${path}`, pathname));
