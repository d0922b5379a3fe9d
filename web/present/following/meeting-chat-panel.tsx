/*
 * Shows what is said in the room, as a section of its own with a button to close it. The lines
 * come from the follower's chat store, while the words being typed are state of the panel and go
 * down to `Talk`. Sending hands them to the follower, which adds the own line to the same store.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { MeetingTalk } from '../live/meeting-talk.tsx';
import type { Follower } from './follower.ts';
import style from './meeting-chat-panel.module.css';

/** What everybody in the room writes to each other. Words that are not sent yet stay while it is closed. */
export function MeetingChatPanel({ follower, isHidden }: { follower: Follower; isHidden: boolean }) {
  const isOpen = useStorePart(follower.following, ({ room, chatIsOpen }) => room !== null && chatIsOpen);
  const [words, setWords] = useState('');
  // The panel itself stays mounted here and goes on holding `words`; what is unmounted is `Talk`.
  if (!isOpen || isHidden) return null;
  return (
    <section aria-label={translate('Meeting chat')} className={style.panel}>
      <header>
        <h2>{translate('Meeting chat')}</h2>
        <IconButton
          label={translate('Close chat')}
          title={translate('Close')}
          icon={<X />}
          onClick={() => follower.openChat(false)}
        />
      </header>
      <Talk follower={follower} words={words} onWords={setWords} />
    </section>
  );
}

type TalkProps = { follower: Follower; words: string; onWords: (words: string) => void };

function Talk({ follower, words, onWords }: TalkProps) {
  const { lines } = useStore(follower.chat);
  return (
    <MeetingTalk
      {...{ lines, words, onWords }}
      onSend={() => {
        // `sendChat` answers false without a room or when the cleaned text is empty. The words
        // then stay in the field.
        if (follower.sendChat(words)) onWords('');
      }}
    />
  );
}
