/** A family of four takes seven signs. */
const MOST_SIGNS = 8;

const ONLY_EMOJI = new RegExp(
  `^[\\p{Extended_Pictographic}\\p{Emoji_Modifier}\\p{Regional_Indicator}\\u200D\\uFE0F ]{1,${MOST_SIGNS}}$`,
  'u',
);

/** Whether a message is a few emoji and nothing else: it is drawn larger then, as what it is. */
export const isOnlyEmoji = (text: string): boolean => ONLY_EMOJI.test(text.trim());
