import { STANDARD_WORDS } from '#shared/vocabulary/live-chat.ts';
import { translate } from '#web/foundation/words.ts';

type Words = { greeting: string; awayText: string };

/** What the organization says at the beginning of a chat. As long as it has written nothing itself, in the reader's language. */
export const firstWordsOf = ({ greeting, awayText }: Words): Words => ({
  greeting: greeting === STANDARD_WORDS.greeting ? translate(STANDARD_WORDS.greeting) : greeting,
  awayText: awayText === STANDARD_WORDS.awayText ? translate(STANDARD_WORDS.awayText) : awayText,
});
