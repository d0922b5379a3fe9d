import { z } from 'zod';
import { trimmedText } from './form.ts';

/** The time zone of somebody's device, as their browser tells it: by its clocks, their day begins and ends. */
export const deviceZone = trimmedText(0, 64);

export const ownDayQuery = z.object({ tz: deviceZone.optional() });
