import { useQuery } from '@tanstack/react-query';
import { useIsGuest } from '#web/foundation/me.tsx';
import { speedDialQuery } from '../sidebar/queries.ts';

/** The people whom somebody has at hand, also wherever one chooses for whom something is. Nothing for guests. */
export const useSpeedDialPeople = () => useQuery({ ...speedDialQuery, enabled: !useIsGuest() });

/** For places without room for a whole name. */
export const firstName = (name: string): string => name.trim().split(/\s+/)[0] ?? name;
