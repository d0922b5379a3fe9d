/*
 * Checks new categories and changes to them with the same name and colour rules.
 */
import { z } from 'zod';
import { CATEGORY_COLOURS, CATEGORY_NAME_MAX } from '../vocabulary/categories.ts';
import { clientKey, trimmedText } from './form.ts';

const name = trimmedText(1, CATEGORY_NAME_MAX);
const color = z.enum(CATEGORY_COLOURS);

export const newCategoryRule = z.object({
  name,
  color: color.default('plum'),
  clientKey: clientKey.optional(),
});
export type NewCategory = z.output<typeof newCategoryRule>;

/**
 * No default colour here, so a rename alone does not set plum.
 */
export const categoryChangeRule = z.object({ name, color, position: z.int().min(0).max(1000) }).partial();
