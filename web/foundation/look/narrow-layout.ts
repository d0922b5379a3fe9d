/** The layout of phones and narrow windows: no sidebar, but the Home and You screens and a bar at the bottom. */
import { useMediaQuery } from './media-query.ts';

const NARROW = '(max-width: 960px)';

export const isPhoneLayout = (): boolean => matchMedia(NARROW).matches;

export const usePhoneLayout = (): boolean => useMediaQuery(NARROW);
