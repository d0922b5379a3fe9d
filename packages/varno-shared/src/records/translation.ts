/** GET /translations/status */
export type TranslationStatus = { available: boolean };
