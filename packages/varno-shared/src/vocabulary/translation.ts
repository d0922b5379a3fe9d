/** How many messages one request can have translated. */
export const TRANSLATION_BATCH = 50;
