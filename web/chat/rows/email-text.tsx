/*
 * Draws an e-mail's subject and text, with a button to unfold a long one. Folding only sets a
 * class: the whole text is rendered either way.
 */
import { useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { TranslatedText } from '#web/ai/public/translated-text.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './message-row.module.css';

const LONGEST = 700;
/**
 * Counts line breaks, not wrapped lines: 12 lines stay whole and 13 fold, however short they are.
 */
const MOST_LINES = 12;

/** An e-mail that was sent to the channel. A long one begins folded. */
export function EmailText({ message: { id, email, text } }: { message: ChatMessage }) {
  const [isWhole, setWhole] = useState(false);
  // Measures the original, also while a translation is drawn. Exactly 700 characters are not yet
  // long.
  const isLong = text.length > LONGEST || text.split('\n').length > MOST_LINES;
  return (
    <div className={style.email}>
      {email?.subject && <b dir="auto">{email.subject}</b>}
      <div className={isLong && !isWhole ? style.folded : undefined}>
        <TranslatedText
          of={{ kind: 'chat', id, text }}
          draw={(text) => <ChatText text={text} mentions={[]} />}
        >
          <ChatText text={text} mentions={[]} />
        </TranslatedText>
      </div>
      {isLong && (
        <Button variant="ghost" size="sm" aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
          {isWhole ? translate('Show less') : translate('Show the whole email')}
        </Button>
      )}
    </div>
  );
}
