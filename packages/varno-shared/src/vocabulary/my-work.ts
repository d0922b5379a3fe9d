/** So many messages that somebody keeps for later are listed, the latest ones. */
export const MOST_SAVED_LISTED = 200;
