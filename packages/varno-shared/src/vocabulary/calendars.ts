export const CALENDAR_PROVIDERS = ['google', 'microsoft'] as const;
export type CalendarProvider = (typeof CALENDAR_PROVIDERS)[number];

/** The pages on which people connect a calendar, and to which browsers bring them back. */
export const CALENDAR_PAGES = ['integrations', 'sibbo-memory'] as const;
export type CalendarPage = (typeof CALENDAR_PAGES)[number];

export const CALENDAR_RANGES = ['today', 'tomorrow', 'week'] as const;
export type CalendarRange = (typeof CALENDAR_RANGES)[number];
