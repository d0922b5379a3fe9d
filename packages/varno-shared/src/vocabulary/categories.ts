export const CATEGORY_COLOURS = ['plum', 'blue', 'green', 'amber', 'red', 'teal', 'grey'] as const;
export type CategoryColour = (typeof CATEGORY_COLOURS)[number];

export const CATEGORY_NAME_MAX = 40;
