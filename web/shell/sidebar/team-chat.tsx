/*
 * Shows the conversations in the sidebar: the unread ones, the groups, the other channels and the
 * direct messages. `TeamChat` loads the data and shows a placeholder or a retry while there is
 * none. `Conversations` first cuts the lists to what fits the window, then lets `useHeldRows` keep
 * rows in place under a moving mouse, and draws the sections from the result. The cut has to
 * follow the order on screen, since all lists draw on one shared number of rows.
 */
import { Plus, RotateCw } from 'lucide-react';
import { useDeferredValue } from 'react';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import { type ArchiveForEveryone, useArchiveForEveryone } from '#web/chat/channels/archive.tsx';
import { ScheduledNavLink } from '#web/chat/scheduled/scheduled-nav-link.tsx';
import { sidebarSections, unreadConversations, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { AfterDrawn } from '#web/foundation/first-moments.tsx';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import side from '#web/foundation/ui/sidebar-link.module.css';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { GroupSection, OtherChannels } from './channel-sections.tsx';
import { ConversationLink } from './conversation-link.tsx';
import { type Folding, Section } from './section.tsx';
import style from './sidebar.module.css';
import { type SectionKey, useFolded } from './use-folded.ts';
import { useHeldRows } from './use-held-rows.ts';
import { useIsOnline } from './use-is-online.ts';
import { walkConversations } from './walk-conversations.ts';

/** The search and the Jump dialog find the others. */
const MOST_DIRECT = 12;

/** The least height of a conversation's row. */
const ROW_PX = 28;
/** The least that stands around the conversations: the organization, the main places, the person. */
const AROUND_PX = 300;

/** Gives each list in turn, from the top, as many rows as there is still room for. */
function firstRows(room: number): <Row>(rows: readonly Row[]) => Row[] {
  // Shared by all calls of the returned function. With room for 22, three unread rows leave 19; a
  // group of 20 channels then gets 19, and the lists after it get none. Taking off the length
  // really cut keeps this from going below zero.
  let left = room;
  return (rows) => {
    const first = rows.slice(0, left);
    left -= first.length;
    return first;
  };
}

export function TeamChat() {
  const { data: side, isError, refetch } = useChatSidebar();
  const archive = useArchiveForEveryone();
  // Data that is there wins over an error: if a later request fails, the conversations stay, and
  // the retry shows only when nothing was ever loaded.
  return (
    <>
      <nav tabIndex={-1} aria-label={translate('Team chat')}>
        {side && <Conversations side={side} onArchive={archive.ask} />}
        {!side && (isError ? <NoAnswer retry={() => void refetch()} /> : <Waiting />)}
        <AfterDrawn>
          <ScheduledNavLink />
        </AfterDrawn>
      </nav>
      {archive.dialog}
    </>
  );
}

type ConversationsProps = { side: ChatSidebar; onArchive: ArchiveForEveryone['ask'] };

function Conversations({ side, onArchive }: ConversationsProps) {
  const [folded, toggle] = useFolded('varno.sidebar.folded');
  // A section without an entry counts as open, so a new group starts unfolded. The group `field`
  // has the key `g:field`.
  const foldingOf = (key: SectionKey): Folding => ({
    isFolded: folded[key] ?? false,
    onToggle: () => toggle(key),
  });
  const isOnline = useIsOnline();
  const isMember = !useIsGuest();
  // An empty list of groups still allows moving; only `undefined` rules it out.
  const isMovable = isMember && side.groups !== undefined;

  // Used for the Unread section and for direct messages. A conversation may stand in both, which
  // the keys allow because they need to be unique only within one list.
  const counted = (conversation: Conversation) => (
    <li key={conversation.id}>
      <ConversationLink
        conversation={conversation}
        isCounted
        isOnline={isOnline(conversation)}
        isMovable={isMovable && conversation.kind === 'channel'}
      />
    </li>
  );
  // What fills the screen comes first, and the rest right after it.
  const room = useDeferredValue(
    Number.POSITIVE_INFINITY,
    Math.max(0, Math.ceil((innerHeight - AROUND_PX) / ROW_PX)),
  );
  // In a window 900 pixels high the first render has room for (900 - 300) / 28, rounded up to 22
  // rows; below 300 pixels it has none. The deferred render has infinite room, and nothing is cut.
  // The counter starts anew with each render.
  const inSight = firstRows(room);
  const unreadInSight = inSight(unreadConversations(side));
  const { groups, rest } = sidebarSections(side);
  // A folded section passes its whole list on and takes nothing from the room, which leaves more
  // for the sections below it.
  const sections = {
    groups: groups.map(({ group, channels }) => ({
      group,
      channels: folded[`g:${group.id}`] ? channels : inSight(channels),
    })),
    rest: folded.channels ? rest : inSight(rest),
  };
  const { unread, direct, hold, letGo } = useHeldRows(
    { unread: unreadInSight, direct: inSight(side.direct) },
    side,
  );
  // Taken from the held rows and not from the newest data, so the groups are told what the Unread
  // section shows right now.
  const unreadIds = new Set(unread.map(({ id }) => id));
  // `walkConversations` is passed as it is, because an inline function would be a new ref in each
  // render: React would tear down the listeners and set them up again, and the last used row would
  // be forgotten. Touch and pen do not hold the rows.
  return (
    <div
      ref={walkConversations}
      onPointerMove={({ pointerType }) => pointerType === 'mouse' && hold()}
      onPointerLeave={letGo}
    >
      {unread.length > 0 && <Section title={translate('Unread')}>{unread.map(counted)}</Section>}
      {sections.groups.map((section, place) => (
        <GroupSection
          key={section.group.id}
          {...section}
          isFirst={place === 0}
          isLast={place === sections.groups.length - 1}
          folding={foldingOf(`g:${section.group.id}`)}
          unreadIds={unreadIds}
          actions={{ isMovable, onArchive }}
        />
      ))}
      <OtherChannels
        side={side}
        sections={sections}
        folding={foldingOf('channels')}
        actions={{ isMovable, onArchive }}
      />
      {(isMember || side.direct.length > 0) && (
        <Section
          title={translate('Direct messages')}
          folding={foldingOf('direct')}
          tools={isMember && <NewMessageButton />}
        >
          {!folded.direct && direct.slice(0, MOST_DIRECT).map(counted)}
        </Section>
      )}
    </div>
  );
}

function NewMessageButton() {
  return (
    <IconButton
      label={translate('New message')}
      data-help="new-direct-message"
      icon={<Plus />}
      className={style.tool}
      onClick={() => openDialog({ name: 'newMessage' })}
    />
  );
}

/**
 * The hidden text is what a screen reader announces; the `<i>` elements are empty and there for
 * the eye.
 */
function Waiting() {
  return (
    <div role="status" className={style.waiting}>
      <span className={text.hidden}>{translate('Loading…')}</span>
      <i />
      <i />
      <i />
      <i />
      <i />
    </div>
  );
}

/**
 * Nothing comes back from `retry` itself: once it succeeds, `TeamChat` has data and draws the
 * conversations in place of this.
 */
function NoAnswer({ retry }: { retry: () => void }) {
  return (
    <>
      <p className={style.note}>{translate('Your conversations did not load.')}</p>
      <button type="button" className={side.row} onClick={retry}>
        <RotateCw />
        <span className={text.clip}>{translate('Try again')}</span>
      </button>
    </>
  );
}
