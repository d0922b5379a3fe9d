/*
 * Shows the sent e-mails page by page, each row a link to its ticket. The pages that
 * `useSentEmails` has read are joined into one list, where an id met twice keeps its first place
 * and its last copy. What stands in place of the list depends on what is known: an error without
 * data, nothing yet, an empty result of a filter, or nothing sent at all. A click on a row passes
 * it to `useLeftRow`, whose id marks the row that was left.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { SentEmail } from '#shared/records/emails.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { useLeftRow } from '#web/foundation/left-row.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { useSentEmails } from './queries.ts';
import style from './sent-list.module.css';

type SentListProps = {
  /**
   * An empty string, here and in `q`, counts as no filter.
   */
  mailbox: string;
  q: string;
  /** In place of a list that a search or a filter has emptied. */
  nothingFound: ReactNode;
};

/** Every e-mail that the team has sent, the latest first. */
export function SentList({ mailbox, q, nothingFound }: SentListProps) {
  const { data, error, refetch, hasNextPage, isFetchingNextPage, fetchNextPage } = useSentEmails(mailbox, q);
  const left = useLeftRow();
  // Data already read outlives a failed refetch, so the list stays and this notice is for a first
  // load that failed.
  if (error && !data) {
    return (
      <div className={style.notes}>
        <ErrorNotice error={error} onRetry={refetch} />
      </div>
    );
  }
  if (!data) return <SkeletonRows />;
  // One that arrives while pages are read can stand on two of them.
  const emails = [...new Map(data.pages.flatMap((page) => page.data).map((one) => [one.id, one])).values()];
  if (emails.length === 0) {
    // An empty list has two readings: a filter that matched nothing, which the caller words, or a
    // team without sent e-mails.
    if (mailbox || q) return nothingFound;
    return (
      <EmptyState
        tint="sky"
        title={translate('Nothing sent yet')}
        text={translate(
          'Emails your vavado sends from a ticket, and new emails, are listed here newest first.',
        )}
      />
    );
  }
  return (
    <>
      <ul aria-label={translate('Sent emails')} className={classes(panel.rows, style.rows)}>
        {emails.map((email) => (
          <li key={email.id}>
            <SentRow email={email} isLeft={left.id === rowId(email)} onOpen={left.leave} />
          </li>
        ))}
      </ul>
      {hasNextPage && (
        <div className={style.more}>
          <Button variant="secondary" busy={isFetchingNextPage} onClick={() => void fetchNextPage()}>
            {translate('Show more')}
          </Button>
        </div>
      )}
    </>
  );
}

/**
 * The link's id and the comparison with `left.id` both come from here, so the two cannot drift
 * apart.
 */
const rowId = ({ id }: Pick<SentEmail, 'id'>) => `sent-${id}`;

type SentRowProps = {
  email: SentEmail;
  /** The one that was open last. */
  isLeft: boolean;
  /**
   * Gets the row's link element, which carries the id from `rowId`.
   */
  onOpen: (row: Element) => void;
};

function SentRow({ email, isLeft, onOpen }: SentRowProps) {
  const { id, ticketId, ticketNumber, to, subject, preview, at } = email;
  // Undefined when `to` is empty: the avatar then takes its name from the subject and its seed
  // from the id.
  const [first] = to;
  // Stands in the title as well, for a line too long to be seen whole.
  const recipients = translate('To {list}', { list: withCommas(to) });
  return (
    <Link
      id={rowId(email)}
      to={`/app/tickets/${ticketId}`}
      className={classes(panel.row, style.row)}
      aria-current={isLeft || undefined}
      onClick={({ currentTarget }) => onOpen(currentTarget)}
    >
      <Avatar name={first ?? subject ?? translate('Email')} seed={first ?? id} size={40} />
      <span className={style.line}>
        <b className={text.clip} title={recipients}>
          {recipients}
        </b>
        <small>#{ticketNumber}</small>
      </span>
      <span className={style.words}>
        <span className={text.clip} dir="auto">
          {subject || translate('(no subject)')}
        </span>
        <span className={classes(text.clip, text.muted)} dir="auto">
          {preview}
        </span>
      </span>
      <Tags email={email} />
      <Ago time={at} />
      <Author email={email} />
    </Link>
  );
}

function Tags({ email }: { email: SentEmail }) {
  // The marks do not exclude each other, so a row can carry several, but `delivery` gives one at
  // the most. A delivery state without a mark here shows nothing.
  const { recalled, historic, sentOutside, locked, delivery, mailbox } = email;
  return (
    <span className={style.tags}>
      {recalled && <Badge tone="warn">{translate('Recalled')}</Badge>}
      {historic && <Badge tone="lilac">{translate('Sent before Halvo Varno')}</Badge>}
      {sentOutside && <Badge tone="lilac">{translate('Sent outside Halvo Varno')}</Badge>}
      {locked && <Badge tone="lilac">{translate('Password-protected')}</Badge>}
      {delivery === 'failed' && <Badge tone="bad">{translate('Not sent')}</Badge>}
      {delivery === 'bounced' && <Badge tone="bad">{translate('Not delivered')}</Badge>}
      {delivery === 'dev_outbox' && <small>{translate('Not sent (development)')}</small>}
      {mailbox && <small>{mailbox.name}</small>}
    </span>
  );
}

/** Nobody here wrote what came in with a mailbox's older mail. */
function Author({ email: { author, historic } }: { email: SentEmail }) {
  if (author) {
    return (
      <span className={style.author} title={author.name}>
        <PersonAvatar membershipId={author.membershipId} name={author.name} size={26} />
        <span className={text.hidden}>{author.name}</span>
      </span>
    );
  }
  // Without an author the span is still rendered, with words inside for historic mail only.
  return <span className={style.author}>{historic && <small>{translate('Before Halvo Varno')}</small>}</span>;
}
