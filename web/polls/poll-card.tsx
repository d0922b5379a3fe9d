/*
 * Shows a poll in the chat, takes votes by pressing an answer, and lets whoever has the right
 * close it. A press goes to chosenAfter, which works out the full list of chosen ids, and that
 * list is both applied to the shown poll and sent to the server. Everything drawn, from the shares
 * to the foot, is derived from the poll that useOwnChanges returns, not from the card itself.
 */
import { ChartBar, Check } from 'lucide-react';
import { type CSSProperties, useRef } from 'react';
import type { Poll, PollOption } from '#shared/records/polls.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useOwnChanges } from '#web/foundation/own-changes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withCommas, withDots } from '#web/foundation/words.ts';
import style from './poll-card.module.css';
import { closePoll, sendVote } from './queries.ts';
import { chosenAfter, hasVoted, shareOf, withVote } from './vote.ts';

type PollCardProps = Pick<CardProps<Poll>, 'card' | 'message'>;

/** A question to the conversation. A vote shows at once, whatever the others do meanwhile. */
export function PollCard({ card, message }: PollCardProps) {
  const { displayName } = useMe().me.user;
  // A change is either the whole list of chosen ids or 'closed'. The first function works out how
  // the poll looks with it, the second sends it. Closing also takes away both rights, so the
  // answers are disabled and the close button goes in the same step. The display name is needed
  // because voters are listed by name.
  const [poll, change] = useOwnChanges<Poll, readonly number[] | 'closed'>(
    card,
    (shown, what) =>
      what === 'closed'
        ? { ...shown, closed: true, can: { vote: false, close: false } }
        : withVote(shown, what, displayName),
    (what) => (what === 'closed' ? closePoll(message.id) : sendVote(message.id, what)),
  );
  const { question, options, people, closed, can } = poll;
  const frame = useRef<HTMLElement>(null);
  // Percentages wait until the person has voted or the poll is closed. Two votes among three
  // people read "2" before that and "67% · 2" after.
  const hasResult = closed || hasVoted(options);
  return (
    <article
      ref={frame}
      tabIndex={-1}
      aria-label={translate('Poll: {question}', { question })}
      className={classes(look.card, style.poll, closed && style.closed)}
    >
      <p className={look.title}>
        <ChartBar />
        <span dir="auto">{question}</span>
      </p>
      <ul className={style.options}>
        {options.map((option) => (
          <li key={option.id}>
            <Answer
              option={option}
              share={shareOf(option, people)}
              hasResult={hasResult}
              disabled={!can.vote}
              onPress={() => change(chosenAfter(poll, option))}
            />
          </li>
        ))}
      </ul>
      <footer className={style.foot}>
        <span>{footText(poll)}</span>
        {can.close && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => {
              change('closed');
              // The pressed button disappears with the right to close, and keyboard focus would be
              // lost with it. The article takes it instead: its tabIndex of -1 allows that from
              // code without making it a tab stop.
              frame.current?.focus({ preventScroll: true });
            }}
          >
            {translate('Close poll')}
          </Button>
        )}
      </footer>
    </article>
  );
}

type AnswerProps = {
  option: PollOption;
  /**
   * Whole percent of the people who voted, 0 while there are none. The style gets it as a
   * fraction, so 67 becomes 0.67.
   */
  share: number;
  hasResult: boolean;
  disabled: boolean;
  onPress: () => void;
};

function Answer({ option, share, hasResult, disabled, onPress }: AnswerProps) {
  const { text, votes: n, mine, voters } = option;
  // An empty text leaves out both the tooltip and the line of names below the button.
  const names = withCommas(voters.map(({ name }) => name));
  // The label replaces the button's contents for screen readers, so it has to carry the answer,
  // the count and the person's own mark: "Pizza: 2 votes, your answer".
  const result =
    n === 1 ? translate('{text}: 1 vote', { text }) : translate('{text}: {n} votes', { text, n });
  return (
    <>
      <button
        type="button"
        aria-pressed={mine}
        aria-label={result + (mine ? translate(', your answer') : '')}
        title={names || undefined}
        disabled={disabled}
        className={style.answer}
        style={{ '--share': share / 100 } as CSSProperties}
        onClick={onPress}
      >
        {mine && <Check />}
        <span dir="auto">{text}</span>
        <small>{hasResult ? `${share}% · ${n}` : n}</small>
      </button>
      {names && <p className={style.voters}>{names}</p>}
    </>
  );
}

/**
 * Counts people, not votes: somebody who chose two answers is one person here. The optional parts
 * are spread in, so a missing one leaves no gap between the dots.
 */
function footText({ people: n, multiple, anonymous, closed }: Poll): string {
  return withDots([
    n === 1 ? translate('1 person voted') : translate('{n} people voted', { n }),
    multiple ? translate('Several answers') : translate('One answer'),
    ...(anonymous ? [translate('Anonymous')] : []),
    ...(closed ? [translate('Closed')] : []),
  ]);
}
