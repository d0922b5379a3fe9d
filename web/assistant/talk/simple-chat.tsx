/*
 * Draws the short talk of one session: the turns so far, a recorder entry outside calls, and the
 * form to ask in. The session holds the turns, the error and the typed text, and this component
 * turns presses into calls of its `ask`. Words from the form and the follow-ups under the newest
 * answer take the same way, but only the form's can count as typed. After each step the end of the
 * list is scrolled into view.
 */
import { type RefObject, useEffect, useRef } from 'react';
import type { SimpleAnswer } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { RecorderEntry } from '#web/meetings/public/recorder-entry.tsx';
import answerStyle from '../answer/answer.module.css';
import { AnswerWords, FollowUps } from '../answer/answer-words.tsx';
import type { AskedWords } from '../own-words.ts';
import { AskForm } from './ask-form.tsx';
import { placeLine, type SibboPlace } from './place.ts';
import type { SimpleSession } from './simple-session.ts';
import style from './talk.module.css';

type SibboSimpleChatProps = {
  session: SimpleSession;
  box: RefObject<HTMLTextAreaElement | null>;
  place: SibboPlace | null;
  inCall: boolean;
  onRecording: (isRecording: boolean) => void;
  onClose: () => void;
  onFocusHead: () => void;
};

/** Ideas, the day in a few words, and sums that are checked. The oldest stands first, as nobody comes back to it. */
export function SibboSimpleChat(props: SibboSimpleChatProps) {
  const { session, box, place, inCall, onRecording, onClose, onFocusHead } = props;
  const { turns, isAsking, error } = useStore(session.state);
  // An empty mark behind the last turn, the waiting line and the error, so that scrolling to it
  // shows whichever of them stands last. It exists only when there are turns.
  const end = useRef<HTMLSpanElement>(null);
  const hasTurns = turns.length > 0;
  // Both values are needed. When a failed question is asked again its turn is replaced, so the
  // length stays at 1, say, and only `isAsking` changes. 'nearest' moves nothing if the end is
  // already in view.
  useEffect(() => {
    if (isAsking || turns.length > 0) end.current?.scrollIntoView({ block: 'nearest' });
  }, [turns.length, isAsking]);
  // Compared by identity further down, which works because the session carries the same turn
  // objects over into each new list. While a question waits, this is still the answer before it;
  // without any answer it is undefined and no turn matches.
  const latest = turns.findLast(({ from }) => from === 'sibbo');
  return (
    <>
      {hasTurns && (
        <div className={style.soFar}>
          <ol aria-label={translate('Your chat with Sibbo')} className={style.talk}>
            {turns.map((turn, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- turns are only added
              <li key={place}>
                {turn.from === 'person' ? (
                  <p className={style.asked} dir="auto">
                    {turn.text}
                  </p>
                ) : (
                  <SibboSimpleAnswer
                    answer={turn.answer}
                    latest={turn === latest}
                    busy={isAsking}
                    onFollow={({ words }) => {
                      // The pressed follow-up rests while the question is under way and goes once
                      // a newer answer is there, so the focus is moved first.
                      onFocusHead();
                      // Not typed, so the session does not store these words as waiting, and a
                      // failure does not put them into the box.
                      void session.ask({ ask: 'chat', words, shown: words, typed: false });
                    }}
                  />
                )}
              </li>
            ))}
          </ol>
          {isAsking && <Loading label={translate('Sibbo is thinking…')} />}
          {/* It leaves the focus alone: the person may be writing the next question. */}
          {error !== null && <Notice kind="error">{errorText(error)}</Notice>}
          <span ref={end} />
        </div>
      )}
      {!inCall && <RecorderEntry onOpen={onClose} />}
      <AskForm
        chipsFirst
        written={session.typed}
        onWrite={(words) => session.typed.set((now) => ({ ...now, text: words }))}
        chat="simple"
        placeholder={translate(
          'For example: how do I get more reviews? Or type your sums, like 12 x 40 = 480',
        )}
        {...{ box, onRecording }}
        busy={isAsking}
        onAsk={(question) => {
          // Whoever sends with Enter from the box keeps the focus there and can write on. After a
          // press on a button or a chip it moves to the head, as these rest while Sibbo answers.
          if (document.activeElement !== box.current) onFocusHead();
          void session.ask(question);
        }}
      />
      <p className={`${text.small} ${text.muted} ${style.foot}`}>
        {place && `${placeLine(place)} `}
        {translate('Sibbo forgets this chat when you close it.')}
      </p>
    </>
  );
}

type SibboSimpleAnswerProps = {
  answer: SimpleAnswer['answer'];
  latest: boolean;
  busy: boolean;
  onFollow: (asked: AskedWords) => void;
};

/**
 * Follow-ups belong to the newest answer only; under older ones they would go on from a point that
 * the talk has left.
 */
export const SibboSimpleAnswer = ({ answer, latest, busy, onFollow }: SibboSimpleAnswerProps) => (
  <div className={answerStyle.answer}>
    <AnswerWords answer={answer} />
    {latest && <FollowUps busy={busy} followUps={answer.followUps} onAsk={onFollow} />}
  </div>
);
