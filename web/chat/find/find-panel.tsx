/*
 * Searches one conversation for messages, files and links, with a tab for each. What is typed goes
 * through `useSettled` and becomes `words`, which feeds three queries; their first answers give
 * the counts on the tabs, and the chosen tab's list shows the hits. Without words, files and links
 * list what was shared, while messages show a hint. A chosen hit goes through `show`, which leads
 * to the thread or to the place in the conversation.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query';
import { type ReactNode, type SubmitEvent, useEffect, useRef, useState } from 'react';
import { type Word, wordKey } from '#shared/words.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { useSettled } from '#web/foundation/use-settled.ts';
import { translate } from '#web/foundation/words.ts';
import type { ConversationPanel } from '../public/in-chat.ts';
import { ChatSidePanel, takesTheRoom } from '../side-panel.tsx';
import style from './find.module.css';
import { FoundFiles } from './found-files.tsx';
import { FoundLinks } from './found-links.tsx';
import { FoundMessages } from './found-messages.tsx';
import { type ShowHit, ShowMoreButton } from './hits.tsx';
import { foundMessagesQuery, sharedFilesQuery, sharedLinksQuery } from './queries.ts';

type Tab = 'messages' | 'files' | 'links';

/**
 * The order here is the order of the tabs. The placeholder changes with the tab, while the field
 * keeps one label for screen readers.
 */
const findTabs: readonly { value: Tab; label: Word; placeholder: Word }[] = [
  { value: 'messages', label: wordKey('Conversation'), placeholder: wordKey('Words or a name') },
  { value: 'files', label: wordKey('Files'), placeholder: wordKey('File name, kind or words') },
  { value: 'links', label: wordKey('Links'), placeholder: wordKey('Address, site or words') },
];

const QUIET_MS = 300;
const LONGEST_SEARCH = 120;
/** The server answers no more. */
const MOST_MESSAGES = 50;

export const ConversationFindPanel: ConversationPanel['Panel'] = ({
  conversation,
  onClose,
  onJump,
  onOpenThread,
}) => {
  const { id } = conversation;
  const name = conversationTitle(conversation);
  const input = useRef<HTMLInputElement>(null);
  const [tab, setTab] = useState<Tab>('messages');
  const [typed, setTyped] = useState('');
  // Trimming first means that a space at the end does not count as a new search. Submitting the
  // form calls `apply`.
  const [applied, apply] = useSettled(typed.trim(), QUIET_MS);
  // A single character counts as no search: typing " a " leaves `words` empty and the lists as
  // they are without one.
  const words = applied.length >= 2 ? applied : '';
  const isActive = words !== '';
  useEffect(() => {
    // The focus waits for the next frame, and is called off if the panel goes away before it.
    const frame = requestAnimationFrame(() => input.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, []);

  // Messages are asked for only with words. The other two also run without them, but just while
  // their tab is open; with words all three run, because each tab shows its count.
  const messages = useQuery({ ...foundMessagesQuery(words, id), enabled: isActive });
  const files = useInfiniteQuery({ ...sharedFilesQuery(id, words), enabled: isActive || tab === 'files' });
  const links = useInfiniteQuery({ ...sharedLinksQuery(id, words), enabled: isActive || tab === 'links' });
  const n = messages.data?.messages.length;
  // The total comes from the first page, so the count speaks of all hits and not of the pages
  // loaded so far.
  const [firstFiles, firstLinks] = [files.data?.pages[0], links.data?.pages[0]];
  // A "+" says that there may be more: 50 messages, the most that come, show as "50+", and 49 as
  // "49".
  const counts: Record<Tab, string | undefined> = {
    messages: countOf(n, n !== undefined && n >= MOST_MESSAGES),
    files: countOf(firstFiles?.total),
    links: countOf(firstLinks?.total, firstLinks?.totalCapped),
  };

  // A reply is not in the conversation's own list, so it opens its thread; `seq` is needed only
  // for the jump in the main list.
  const show: ShowHit = ({ messageId, seq, parentId }) => {
    if (parentId) onOpenThread(parentId, messageId);
    else {
      // Where the panel takes the room, it closes before the jump, or it would cover the message.
      if (takesTheRoom()) onClose();
      onJump({ id: messageId, seq });
    }
  };
  const submit = (event: SubmitEvent) => {
    // Keeps the browser from sending the form and loading the page anew.
    event.preventDefault();
    apply();
  };
  // Functions rather than elements, so only the chosen tab's list is built.
  const lists: Record<Tab, () => ReactNode> = {
    messages: () =>
      isActive ? (
        <Answer query={messages}>
          <FoundMessages messages={messages.data?.messages ?? []} {...{ words }} onShow={show} />
        </Answer>
      ) : (
        <p>{translate('Messages and thread replies in {name}.', { name })}</p>
      ),
    files: () => (
      <Answer query={files}>
        <FoundFiles
          files={files.data?.pages.flatMap((page) => page.files) ?? []}
          {...{ words, name }}
          onShow={show}
        />
        <ShowMoreButton pages={files} />
      </Answer>
    ),
    links: () => (
      <Answer query={links}>
        <FoundLinks
          links={links.data?.pages.flatMap((page) => page.links) ?? []}
          {...{ words, name }}
          onShow={show}
        />
        <ShowMoreButton pages={links} />
      </Answer>
    ),
  };
  return (
    <ChatSidePanel
      label={translate('Search in this conversation')}
      closeLabel={translate('Close search in this conversation')}
      title={translate('Search')}
      sub={<bdi>{name}</bdi>}
      onClose={onClose}
    >
      <div className={style.top}>
        <form role="search" onSubmit={submit}>
          <input
            ref={input}
            type="search"
            className={fields.control}
            aria-label={translate('Words or a name')}
            placeholder={translate(
              findTabs.find(({ value }) => value === tab)?.placeholder ?? wordKey('Words or a name'),
            )}
            maxLength={LONGEST_SEARCH}
            autoComplete="off"
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
        </form>
        <Tabs
          label={translate('What to search')}
          tabs={findTabs.map(({ value, label: word }) => {
            // Without words there is no count, even if the open tab has already loaded its total.
            const [label, n] = [translate(word), isActive ? counts[value] : undefined];
            // `n` is a string here, so "0" counts as true and a search without hits is still
            // announced. Only `undefined` leaves the name out.
            return { value, label, count: n, name: n && translate('{tab}, {n} found', { tab: label, n }) };
          })}
          value={tab}
          onChange={setTab}
        />
      </div>
      <div role="tabpanel" id={`panel-${tab}`} aria-labelledby={`tab-${tab}`} className={style.list}>
        {lists[tab]()}
      </div>
    </ChatSidePanel>
  );
};

/**
 * `undefined` means not known yet and must stay apart from 0, which is a result.
 */
const countOf = (n: number | undefined, isMore = false): string | undefined =>
  n === undefined ? undefined : `${n}${isMore ? '+' : ''}`;

/**
 * Waits for a query's first answer. A query that is switched off would show the skeleton for good,
 * so messages without words must not come here; files and links are always on while their tab is
 * open.
 */
function Answer({ query, children }: { query: { data: unknown; error: unknown }; children: ReactNode }) {
  // Data goes before the error: when a later request fails, the hits that are there stay.
  if (query.data) return children;
  return query.error ? <ErrorNotice error={query.error} /> : <SkeletonRows />;
}
