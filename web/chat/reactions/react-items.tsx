/*
 * Draws the quick reactions as menu items and hands the chosen one to `useReactions`, which adds
 * it or takes it back.
 */
import { useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { emojiLabel } from './message-reactions.ts';
import { quickReactions } from './quick-reactions.ts';
import style from './reactions.module.css';
import { useReactions } from './use-reactions.ts';

/** The quick reactions in a message's menu. */
export function ReactItems({ message, close }: { message: ChatMessage; close: () => void }) {
  // Chosen once per mount, so the items keep their order while the menu is open.
  const [quick] = useState(quickReactions);
  const { pick } = useReactions(message);
  return (
    <div className={style.inMenu}>
      {quick.map((emoji) => (
        <button
          key={emoji}
          type="button"
          role="menuitem"
          aria-label={emojiLabel(emoji)}
          title={emojiLabel(emoji)}
          onClick={() => {
            // `pick` holds the values of this render and still works when closing removes the
            // menu.
            close();
            pick(emoji);
          }}
        >
          {emoji}
        </button>
      ))}
    </div>
  );
}
