/*
 * Searches tickets and messages with the address as the one source of truth. Submitting the box
 * writes the words into the q parameter, the page reads them back from there, and the results are
 * fetched for that value. Text still being typed lives in the box alone and searches nothing until
 * it is submitted. What comes back is shown in up to two sections, tickets before messages, whose
 * rows link to the place they were found.
 */
import { Search } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { useSearchParams } from 'react-router';
import type { PlacedMessage } from '#shared/records/chat.ts';
import type { SearchResults } from '#shared/records/search.ts';
import type { TicketLine } from '#shared/records/tickets.ts';
import { MOST_FOUND, SEARCH_LENGTH } from '#shared/vocabulary/search.ts';
import { authorName } from '#web/chat/public/author-name.ts';
import { HighlightWords } from '#web/chat/public/highlight-words.tsx';
import { Ago } from '#web/foundation/ago.tsx';
import { StatusBadge } from '#web/foundation/badges.tsx';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import { messagePath } from '../message-path.ts';
import { subjectAndSnippet } from '../message-snippet.ts';
import { searchAllQuery, useSearch } from '../queries.ts';
import rows from '../rows/rows.module.css';
import { RowLink, Section } from '../rows/section.tsx';
import style from './search.module.css';

/** Finds tickets and messages. The words stand in the address, so that a search can be linked to and come back to. */
export function SearchPage() {
  // Setting the address renders the page again with the new q, which in turn reaches both the box
  // and the results.
  const [address, setAddress] = useSearchParams();
  // An address can be written by hand, so its words are trimmed and cut to the longest allowed
  // length here, whatever the input's own maxLength does. A missing parameter becomes an empty
  // string, which counts as no search.
  const q = (address.get('q') ?? '').trim().slice(0, SEARCH_LENGTH.most);
  // New words replace the whole query string, and empty words leave it without q, which takes the
  // results away. The same words would leave the address as it is and so fetch nothing;
  // invalidating the query is what makes them search again.
  const search = (words: string) => {
    // The same once more: the first time it failed, or something was said since.
    if (words === q) void appQueryCache.invalidateQueries(searchAllQuery(q));
    else setAddress(words ? { q: words } : {});
  };
  return (
    <>
      <PageHead
        title={translate('Search')}
        lead={translate('Tickets, channels, direct messages and ticket discussions you can see.')}
      />
      <SearchBox q={q} onSearch={search} />
      {q.length >= SEARCH_LENGTH.least && <Results q={q} />}
    </>
  );
}

/** Follows the address. */
function SearchBox({ q, onSearch }: { q: string; onSearch: (words: string) => void }) {
  // The box keeps two values: what is typed, and the q it last took over. Comparing q with the
  // second instead of the first lets someone type freely without the address overwriting each
  // letter.
  const [typed, setTyped] = useState(q);
  const [followed, setFollowed] = useState(q);
  // Runs during rendering, so React renders again with the new values before it shows the old
  // ones. Going back from "lamp" to "door" gives q "door" while followed is still "lamp", and both
  // are set to "door". Updating followed is what ends this; without it the condition would stay
  // true and rendering would loop.
  if (followed !== q) {
    setFollowed(q);
    setTyped(q);
  }
  // Without preventDefault the browser would submit the form itself and load the page anew.
  // Trimming matches what is done to q, so "door " counts as a repeat of "door".
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSearch(typed.trim());
  };
  return (
    <form role="search" onSubmit={submit} className={classes(panel.panel, style.form)}>
      <label className={controls.search}>
        <Search />
        <span className={text.hidden}>{translate('Search')}</span>
        <input
          type="search"
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- there is nothing else to do here
          autoFocus
          data-begins-here
          enterKeyHint="search"
          maxLength={SEARCH_LENGTH.most}
          placeholder={translate('Words, a name or #ticket number')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
      </label>
    </form>
  );
}

/**
 * Mounted only once q has reached the least length, so shorter words never start a query from
 * here.
 */
function Results({ q }: { q: string }) {
  const { data, error, refetch } = useSearch(q);
  // Data is looked at before the error: results already there stay on screen when fetching them
  // again fails. The notice with its retry appears only when there is nothing to show.
  if (!data)
    return error ? (
      <ErrorNotice error={error} onRetry={refetch} />
    ) : (
      <Loading label={translate('Searching…')} />
    );
  const { tickets, messages } = data;
  // One empty list is no reason for this message: with 0 tickets and 3 messages the sum is 3, and
  // only the ticket section is left out below.
  if (tickets.length + messages.length === 0) {
    return (
      <section className={panel.panel}>
        <EmptyState
          tint="sky"
          title={translate('Nothing found')}
          text={translate('Try fewer or different words.')}
        />
      </section>
    );
  }
  return (
    <div className={style.results}>
      {tickets.length > 0 && <Tickets tickets={tickets} />}
      {messages.length > 0 && <Messages messages={messages} q={q} />}
    </div>
  );
}

/**
 * The note below the rows appears when the list is exactly as long as its cap, the only sign here
 * that more may exist. One ticket fewer makes end false, and Section then renders no note.
 */
const Tickets = ({ tickets }: Pick<SearchResults, 'tickets'>) => (
  <Section
    title={translate('Tickets')}
    items={tickets}
    keyOf={({ id }) => id}
    row={(ticket) => <TicketRow ticket={ticket} />}
    end={
      tickets.length === MOST_FOUND.tickets &&
      `${translate('Only the latest {n} tickets are shown here.', { n: MOST_FOUND.tickets })} ${translate('Add a word to find others.')}`
    }
  />
);

/**
 * The path has the form RowLink recognises, so resting the pointer on the row can fetch the ticket
 * ahead: "/app/tickets/42" yields "42". An internal ticket shows a fixed label in place of its
 * customer.
 */
function TicketRow({ ticket }: { ticket: TicketLine }) {
  const { id, number, subject, status, internal, automatic } = ticket;
  return (
    <RowLink id={`found-${id}`} to={`/app/tickets/${id}`}>
      <span className={panel.text}>
        <span className={rows.line}>
          <span dir="auto" title={subject} className={classes(text.clip, rows.subject)}>
            {subject}
          </span>
          <small>#{number}</small>
        </span>
        <small dir="auto" className={text.clip}>
          {internal ? translate('Internal ticket') : customerLabel(ticket)}
        </small>
      </span>
      <StatusBadge {...{ status, internal, automatic }} />
    </RowLink>
  );
}

/**
 * The words travel down to each row as well, since the row marks them in its text. The cap for
 * messages is separate from the one for tickets.
 */
const Messages = ({ messages, q }: Pick<SearchResults, 'messages'> & { q: string }) => (
  <Section
    title={translate('Messages')}
    items={messages}
    keyOf={({ id }) => id}
    row={(message) => <MessageRow message={message} q={q} />}
    end={
      messages.length === MOST_FOUND.messages &&
      `${translate('Only the latest {n} messages are shown here.', { n: MOST_FOUND.messages })} ${translate('Add a word to find others.')}`
    }
  />
);

/**
 * The author can be missing, hence the optional membershipId; the name is worked out from the
 * whole message instead. Only a message from a ticket's conversation carries the badge.
 */
function MessageRow({ message, q }: { message: PlacedMessage; q: string }) {
  const { id, author, at, conversation } = message;
  const name = authorName(message);
  return (
    <RowLink id={`found-${id}`} to={messagePath(message)}>
      <PersonAvatar membershipId={author?.membershipId} name={name} size={36} />
      <span className={panel.text}>
        <span className={rows.line}>
          <b dir="auto" className={text.clip}>
            {name}
          </b>
          <small className={classes(text.clip, style.place)}>
            {translate('in {name}', { name: conversationTitle(conversation) })}
          </small>
          {conversation.kind === 'ticket' && <Badge tone="lilac">{translate('Ticket discussion')}</Badge>}
        </span>
        <small dir="auto" className={style.said}>
          <HighlightWords text={subjectAndSnippet(message)} words={q} />
        </small>
      </span>
      <Ago time={at} />
    </RowLink>
  );
}
