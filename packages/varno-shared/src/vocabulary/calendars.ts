export const CALENDAR_PROVIDERS = ['google', 'microsoft'] as const;
export type CalendarProvider = (typeof CALENDAR_PROVIDERS)[number];

export const CALENDAR_RANGES = ['today', 'tomorrow', 'week'] as const;
export type CalendarRange = (typeof CALENDAR_RANGES)[number];
