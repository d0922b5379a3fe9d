import { useMediaQuery } from '../look/media-query.ts';

/** A phone, where composers have no room for a button that a long press replaces. */
export const useSmallTouchScreen = (): boolean => useMediaQuery('(pointer: coarse) and (max-width: 640px)');
