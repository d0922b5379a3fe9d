/*
 * Draws one found ticket as a list row with a checkbox, its facts and a link to it. The row holds
 * no state: whether it is ticked comes from the parent, and a change goes back through `onToggle`.
 * The subject passes through partsWithWords, which splits it so that the words it was found by can
 * be marked.
 */
import type { TicketListItem } from '#shared/records/tickets.ts';
import { StatusBadge } from '#web/foundation/badges.tsx';
import { relativeTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import style from './ask.module.css';
import { partsWithWords } from './found-words.ts';

type AskTicketRowProps = {
  ticket: TicketListItem;
  /** For which it was found. */
  words: string | null;
  /**
   * An unticked row stays in the list and gets the `left` style, so it can be ticked again.
   */
  ticked: boolean;
  onToggle: () => void;
};

export function AskTicketRow({ ticket, words, ticked, onToggle }: AskTicketRowProps) {
  const { id, number, subject, status, automatic, internal, assignee, lastMessageAt } = ticket;
  // The link stands outside the label; inside it, a click to open the ticket would compete with
  // ticking the box. It opens a new tab, so the ticks on this page stay as they are.
  return (
    <li className={classes(style.ticket, !ticked && style.left)}>
      <label>
        <input type="checkbox" checked={ticked} onChange={onToggle} />
        <span className={style.who}>
          <b className={text.clip} dir="auto">
            {customerLabel(ticket)}
          </b>
          <small>#{number}</small>
        </span>
        <span className={style.subject} dir="auto">
          <AskWordHighlight text={subject} words={words} />
        </span>
        <span className={style.facts}>
          <StatusBadge {...{ status, automatic, internal }} quiet />
          {assignee && <span>{translate('With {name}', { name: assignee.name })}</span>}
          <time dateTime={lastMessageAt}>{relativeTime(lastMessageAt)}</time>
        </span>
      </label>
      <a
        href={`/app/tickets/${id}`}
        target="_blank"
        rel="noreferrer"
        className={classes(text.link, text.small)}
        aria-label={translate('Open #{number}', { number })}
      >
        {translate('Open')}
      </a>
    </li>
  );
}

/**
 * Plain parts are returned as bare strings, which need no key. Marked ones are keyed by place,
 * because the same word can occur twice in one subject and could not serve as a key.
 */
const AskWordHighlight = ({ text, words }: { text: string; words: string | null }) =>
  partsWithWords(text, words).map(({ part, isWord }, place) =>
    // oxlint-disable-next-line react/no-array-index-key -- the parts of one text stay in their places
    isWord ? <mark key={place}>{part}</mark> : part,
  );
