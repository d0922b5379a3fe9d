import { z } from 'zod';
import { LANGUAGES } from '../languages.ts';
import { DENSITIES, MOTIONS, TEXT_SIZES, THEME_IDS } from '../vocabulary/appearance.ts';
import { id, text } from './form.ts';

/**
 * PUT /me/language; null follows the device. With `followsDevice` it is not a choice of the person's: the app
 * tells which language their device speaks, so that the server writes to them in it.
 */
export const myLanguageBody = z.strictObject({
  language: z.enum(LANGUAGES).nullable(),
  followsDevice: z.literal(true).optional(),
});

export const activeOrganizationRule = z.object({ organizationId: id });

/** GET /me/place: the path of a link to one of our pages. */
export const placeQuery = z.object({ path: text(1, 500) });

/** PUT /me/preferences */
export const preferencesRule = z.object({
  appearance: z.object({
    theme: z.enum(THEME_IDS),
    followDevice: z.boolean(),
    textSize: z.enum(TEXT_SIZES),
    density: z.enum(DENSITIES),
    motion: z.enum(MOTIONS),
  }),
});
