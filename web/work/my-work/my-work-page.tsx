/*
 * Draws the start page from two queries, the person's work and their tasks. Until both have
 * answered there is a skeleton, or an error if the work could not be read. Then the page takes one
 * of two layouts: a quiet one with a few ways onward, or two columns of sections, each fed by one
 * list of the work. The sections share `Section` and, for most rows, `RowLink`; a row's `id` names
 * its kind and its record, so that rows of different sections do not clash on the page.
 */
import { Link } from 'react-router';
import type { PlacedMessage } from '#shared/records/chat.ts';
import type { DayAction, MyWork, WaitingTicket } from '#shared/records/my-work.ts';
import { MOST_SAVED_LISTED } from '#shared/vocabulary/my-work.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { QimoMyWorkStrip } from '#web/ai/public/my-work-strip.tsx';
import { authorName } from '#web/chat/public/author-name.ts';
import { Ago, useAgoText } from '#web/foundation/ago.tsx';
import { PRIORITY_TONES } from '#web/foundation/badges.tsx';
import { AfterDrawn } from '#web/foundation/first-moments.tsx';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { StorageFullBanner } from '#web/mail/public/storage-full-banner.tsx';
import { PushSuggestion } from '#web/notifications/public/push-suggestion.tsx';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import { messagePath } from '../message-path.ts';
import { subjectAndSnippet } from '../message-snippet.ts';
import { MyTasksSection } from '../my-tasks/my-tasks-section.tsx';
import { useMyTasks } from '../public/queries.ts';
import { useMyWork } from '../queries.ts';
import rows from '../rows/rows.module.css';
import { RowLink, Section } from '../rows/section.tsx';
import { myDayActionText, summaryText, waitedText } from './day-words.ts';
import style from './my-work.module.css';
import { NewsSection } from './news-section.tsx';

/** The start page: everything that waits for this person, and the day's own work. */
export function MyWorkPage() {
  const { user, membership } = useMe().me;
  const { data: work, error, refetch } = useMyWork();
  const tasks = useMyTasks();
  const title = translate('My work');
  // What is on the screen stays there when it cannot be read again: somebody may be writing in it.
  if (!work || tasks.isPending) {
    // The error takes the place of the page only while there is no work to show. If the work is
    // there and just the tasks are pending, the skeleton stays.
    return (
      <>
        <PageHead title={title} />
        {error && !work ? <ErrorNotice error={error} onRetry={refetch} /> : <SkeletonRows />}
      </>
    );
  }
  // Tasks that could not be read count as none open, so the rest of the page still appears.
  const openTasks = tasks.data?.data.filter(({ status }) => status === 'open').length ?? 0;
  // Looks at every list of the work, so a single saved message or one action of today is enough to
  // end the quiet layout, though `summaryText` counts neither. The lead then says that there is
  // nothing new. A list added to `MyWork` takes part by itself, and anything there that is not a
  // list would break this line.
  const isQuiet = openTasks === 0 && Object.values(work).every((list) => list.length === 0);
  // The first word of the display name: "  Ann Lee" gives "Ann". Trimming comes first, or a
  // leading space would make the first piece empty.
  const name = user.displayName.trim().split(/\s+/)[0] ?? '';
  return (
    <>
      <PageHead
        title={title}
        lead={
          isQuiet ? translate('Nothing is waiting for you, {name}.', { name }) : summaryText(work, openTasks)
        }
      />
      <div className={style.offers}>
        <PushSuggestion />
        <QimoMyWorkStrip />
        <AfterDrawn>
          <StorageFullBanner />
        </AfterDrawn>
      </div>
      <div className={classes(style.work, isQuiet && style.quiet)}>
        <div>
          {/* The same one in both layouts, or the first piece of news would take what somebody writes in it. */}
          <MyTasksSection />
          {isQuiet ? <QuietStart /> : <WaitingTickets tickets={work.tickets} />}
          {!isQuiet && <NewsSection news={work.notifications} />}
        </div>
        {!isQuiet && (
          <div>
            <UnreadDirect direct={work.direct} />
            <SavedForLater saved={work.saved} />
            {work.recent.length > 0 && <Today recent={work.recent} me={membership?.id} />}
          </div>
        )}
      </div>
    </>
  );
}

/**
 * Stands where the waiting tickets would be when all lists are empty and no task is open.
 */
const QuietStart = () => (
  <section className={panel.panel}>
    <EmptyState
      tint="mint"
      title={translate('A quiet start')}
      text={translate(
        'Tickets given to you, @mentions, replies to your threads, direct messages and saved messages gather here.',
      )}
      action={
        <>
          <Link to="/app/chat" className={buttonLook()}>
            {translate('Go to Team chat')}
          </Link>
          <Link to="/app/inbox" className={buttonLook({ variant: 'secondary' })}>
            {translate('Open the inbox')}
          </Link>
        </>
      }
    />
  </section>
);

/**
 * Shown whenever the page is not quiet, even without tickets: the section then says so and links
 * to the inbox.
 */
const WaitingTickets = ({ tickets }: Pick<MyWork, 'tickets'>) => (
  <Section
    title={translate('Tickets with you')}
    items={tickets}
    keyOf={({ id }) => id}
    row={(ticket) => <TicketRow ticket={ticket} />}
    empty={
      <>
        {translate('No tickets with you need a reply.')}{' '}
        <Link to="/app/inbox" className={text.link}>
          {translate('Open the inbox')}
        </Link>
      </>
    }
  />
);

/**
 * One ticket that waits for a reply. The badge is left out for the normal priority, so that the
 * others stand out.
 */
function TicketRow({ ticket }: { ticket: WaitingTicket }) {
  const { id, number, subject, internal, priority, waitingSince } = ticket;
  // A hook must run on each render, so a ticket without `waitingSince` passes an empty text
  // instead of skipping the call. The formatter answers that with an empty text, because
  // `waitedText` could not make a number of it.
  const when = useAgoText(waitingSince ?? '', (since) => (since ? waitedText(since) : ''));
  // An internal ticket is named as such, in place of a customer.
  const who = internal ? translate('Internal ticket') : customerLabel(ticket);
  return (
    <RowLink id={`waiting-${id}`} to={`/app/tickets/${id}`}>
      <span className={panel.text}>
        <span className={rows.line}>
          <span dir="auto" title={subject} className={classes(text.clip, rows.subject)}>
            {subject}
          </span>
          <small>#{number}</small>
        </span>
        <small className={text.clip}>
          <bdi>{who}</bdi> · {translate('waiting {when}', { when })}
        </small>
      </span>
      {priority !== 'normal' && (
        <Badge tone={PRIORITY_TONES[priority]}>{translate(PRIORITY_LABELS[priority])}</Badge>
      )}
    </RowLink>
  );
}

/**
 * Each row leads to its conversation. The time is left out where there is no last message, and the
 * count is read aloud as "3 unread", not as a bare 3.
 */
const UnreadDirect = ({ direct }: Pick<MyWork, 'direct'>) => (
  <Section
    title={translate('Unread direct messages')}
    items={direct}
    keyOf={({ id }) => id}
    row={({ id, title, lastMessageAt, unread }) => (
      <RowLink id={`direct-${id}`} to={`/app/chat/${id}`}>
        <Avatar name={title} seed={id} size={36} />
        <span className={panel.text}>
          <b dir="auto" title={title} className={text.clip}>
            {title}
          </b>
          {lastMessageAt && (
            <small>
              <Ago time={lastMessageAt} />
            </small>
          )}
        </span>
        <span role="img" aria-label={translate('{n} unread', { n: unread })} className={controls.count}>
          {countText(unread)}
        </span>
      </RowLink>
    )}
    empty={translate('You are up to date.')}
  />
);

/**
 * The list comes already cut to its limit, so its length is the one sign that there may be more.
 * The note therefore shows when the list is exactly full, and not with one message fewer.
 */
const SavedForLater = ({ saved }: Pick<MyWork, 'saved'>) => (
  <Section
    title={translate('Saved for later')}
    label={translate('Saved messages')}
    items={saved}
    keyOf={({ id }) => id}
    row={(message) => <SavedRow message={message} />}
    empty={translate('Save a message (More actions, Save for later) to keep it here.')}
    end={
      saved.length === MOST_SAVED_LISTED &&
      translate('Only the latest {n} are shown here.', { n: MOST_SAVED_LISTED })
    }
  />
);

/**
 * The author may be missing. The avatar then gets no membership, and the name is whatever
 * `authorName` makes of the message.
 */
function SavedRow({ message }: { message: PlacedMessage }) {
  const { id, author, at } = message;
  const name = authorName(message);
  return (
    <RowLink id={`saved-${id}`} to={messagePath(message)}>
      <PersonAvatar membershipId={author?.membershipId} name={name} size={36} />
      <span className={panel.text}>
        <b dir="auto" className={text.clip}>
          {name}
        </b>
        <small dir="auto" className={text.clip}>
          {subjectAndSnippet(message)}
        </small>
      </span>
      <Ago time={at} />
    </RowLink>
  );
}

/**
 * The place is counted from the end to keep keys steady when an action is added at the front. With
 * three actions the numbers are 3, 2, 1; a fourth in front gets 4 and the others keep theirs.
 * Counted from the start, every key would change and each row would be drawn anew.
 */
const Today = ({ recent, me }: Pick<MyWork, 'recent'> & { me: string | undefined }) => (
  <Section
    title={translate('What you did today')}
    items={recent.map((action, place) => ({ action, place }))}
    // One step may do two things to a ticket.
    keyOf={({ action: { ticket, at, kind }, place }) =>
      [ticket.id, at, kind, recent.length - place].join(' ')
    }
    row={({ action }) => <ActionRow action={action} me={me} />}
  />
);

/**
 * `me` is handed down so that a ticket the person gave to themselves reads "Took it" and not "Gave
 * it to" with their own name.
 */
function ActionRow({ action, me }: { action: DayAction; me: string | undefined }) {
  const { ticket, at, kind } = action;
  return (
    <RowLink id={`done-${ticket.id}-${kind}-${at}`} to={`/app/tickets/${ticket.id}`}>
      <span className={panel.text}>
        <span className={rows.line}>
          <span className={text.clip}>{myDayActionText(action, me)}</span>
          <small>#{ticket.number}</small>
        </span>
        <small dir="auto" title={ticket.subject} className={text.clip}>
          {ticket.subject}
        </small>
      </span>
      <Ago time={at} />
    </RowLink>
  );
}
