/** The longest question to the help assistant, and the longest note to a person. */
export const HELP_TEXT_LIMIT = 2000;
