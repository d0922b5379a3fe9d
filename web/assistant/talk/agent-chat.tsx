/*
 * Draws one chat session: the form to ask in, then the turns, or the day panel and the recorder
 * entry while nothing has been asked, and below them a few earlier chats. The session owns the
 * turns and the typed text; this component only reads its stores and calls its methods. A question
 * from the form, a turn or the day panel goes through the one `ask` here to the session, whose
 * state then draws the turns. Opening an earlier chat only marks it as followed; the hook at the
 * end fetches it and hands it to the session.
 */
import { useQuery } from '@tanstack/react-query';
import { type RefObject, useEffect } from 'react';
import type { SibboStatus } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { englishOf, translate } from '#web/foundation/words.ts';
import { RecorderEntry } from '#web/meetings/public/recorder-entry.tsx';
import { YourDayPanel } from '../day/your-day.tsx';
import { savedChatQuery, useSavedChats } from '../queries.ts';
import type { TaskName } from '../task-screens/task.ts';
import { AskForm } from './ask-form.tsx';
import { type ChatSession, isBusy } from './chat-session.ts';
import { EarlierChats } from './earlier-chats.tsx';
import { placeLine, type SibboPlace } from './place.ts';
import style from './talk.module.css';
import { TurnList } from './turn-list.tsx';
import type { Question } from './turns.ts';

type SibboAgentChatProps = {
  session: ChatSession;
  box: RefObject<HTMLTextAreaElement | null>;
  place: SibboPlace | null;
  /** The ticket that is open behind the sheet. */
  ticketId: string | null;
  abilities: SibboStatus['abilities'];
  inCall: boolean;
  onRecording: (isRecording: boolean) => void;
  onClose: () => void;
  /** Puts the focus where it is not lost when what had it goes. */
  onFocusHead: () => void;
  /** A screen for one task takes the chat's place. */
  onOpen: (task: TaskName) => void;
};

const MOST_EARLIER = 5;

export function SibboAgentChat(props: SibboAgentChatProps) {
  const { session, box, place, ticketId, abilities, inCall, onRecording, onClose, onFocusHead, onOpen } =
    props;
  const state = useStore(session.state);
  const { turns, chatId, followed } = state;
  // Following a chat is not yet being busy. With chat a shown and b opened, `followed` is b and
  // `chatId` is a; once b has arrived with its answer still to come, both are b and this turns
  // true.
  const busy = isBusy(state);
  useFollowedChat(session, followed);
  const { data: chats = [] } = useSavedChats();
  const ask = (question: Question) => {
    // What was pressed rests now, or goes.
    if (document.activeElement !== box.current) onFocusHead();
    // Whoever types what a button says means the same.
    const english = question.english ?? englishOf(question.words);
    // A question that names its own ticket keeps it; otherwise the one behind the sheet is taken.
    // The promise can be dropped, as the session catches a failed request and puts the error in
    // its state.
    void session.ask({ ...question, english, ticketId: question.ticketId ?? ticketId });
  };
  // Also true while the first opened chat is still being fetched, so the panels for an empty chat
  // check `followed` too and do not show up in that gap.
  const isStart = turns.length === 0;
  return (
    <>
      <AskForm
        written={session.typed}
        onWrite={(words) => session.typed.set((now) => ({ ...now, text: words }))}
        chat={chatId}
        placeholder={translate('Ask Sibbo or say what you need')}
        {...{ box, busy, onRecording }}
        onAsk={ask}
        beside={
          !inCall && (
            <button type="button" className={text.link} onClick={() => onOpen('activity')}>
              {translate('What Sibbo did')}
            </button>
          )
        }
        chips={
          !inCall && (
            <Button size="sm" variant="secondary" disabled={busy} onClick={() => onOpen('dictate')}>
              {translate('Dictate')}
            </Button>
          )
        }
      />
      {!isStart && <TurnList state={state} onAsk={ask} onChanged={session.takeAction} onLeave={onClose} />}
      {isStart && followed === null && !inCall && (
        <YourDayPanel onAsk={ask} {...{ abilities, onOpen }} onLeave={onClose} />
      )}
      {isStart && followed === null && !inCall && <RecorderEntry onOpen={onClose} />}
      <EarlierChats
        chats={chats.filter(({ id }) => id !== chatId).slice(0, MOST_EARLIER)}
        busy={busy || followed !== null}
        loading={followed}
        onOpen={(id) => {
          // The turns on screen stay until the fetched chat is taken over. The session ignores
          // this call while it is busy.
          session.open(id);
          onFocusHead();
        }}
      />
      <p className={`${text.small} ${text.muted} ${style.foot}`}>
        {place && `${placeLine(place)} `}
        {translate('Only you see your Sibbo chats, kept for 90 days.')}
      </p>
    </>
  );
}

/** An earlier chat that was opened, until its last answer is there. */
function useFollowedChat(session: ChatSession, followed: string | null): void {
  // Hooks must run on each render, so with nothing followed the query is switched off instead of
  // left out.
  const { data, error } = useQuery({ ...savedChatQuery(followed ?? ''), enabled: followed !== null });
  useEffect(() => {
    // An error without data passes null, which ends the following; otherwise the list would go on
    // loading. While the saved chat is still being answered it stays followed, and newer data runs
    // this again.
    if (data || error) session.takeSaved(data ?? null);
  }, [session, data, error]);
}
