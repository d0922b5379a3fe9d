/*
 * Lays out the conversations as a stack of sections: unread ones, the channel groups, the
 * remaining channels and the direct messages. The sidebar record is split by shared helpers, and
 * the rows are drawn by PhoneRow. Two pieces of state run through it: which sections are folded,
 * and which channels are being chosen for archiving. Asking to archive from a row starts the
 * choice, which turns rows into tick boxes and brings up the toolbar; that toolbar then archives
 * or ends it. Creating, moving and editing are left to dialogs.
 */
import { ChevronDown, Compass, FolderPlus, Plus, SquarePen, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { type ArchiveForEveryone, useArchiveForEveryone } from '#web/chat/channels/archive.tsx';
import { ScheduledNavLink } from '#web/chat/scheduled/scheduled-nav-link.tsx';
import { ChannelGroupMenu } from '#web/chat/sidebar/channel-group-menu.tsx';
import { sidebarSections, unreadConversations } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { openDialog } from '../frame/dialogs.tsx';
import { useFolded } from '../sidebar/use-folded.ts';
import { useIsOnline } from '../sidebar/use-is-online.ts';
import style from './phone-layout.module.css';
import { PhoneRow } from './phone-row.tsx';

/** The person's conversations by section, as in the sidebar of a wide window. */
export function PhoneConversations({ side }: { side: ChatSidebar }) {
  const isMember = !useIsGuest();
  // Folds are kept by key under this storage name: 'channels', 'direct', and 'g:' plus the id for
  // a group. The prefix keeps a group whose id is 'direct' apart from the section of that key. A
  // missing key means open.
  const [folded, toggle] = useFolded('varno.phone.folded');
  // The lookup covers channels alone, and gives undefined for an id that has left the sidebar.
  const archive = useArchiveForEveryone((id) => side.channels.find((channel) => channel.id === id));
  const isOnline = useIsOnline();
  // An empty list of groups still allows grouping; only a sidebar without the field turns it off,
  // along with the long press and the row that offers it.
  const canGroup = isMember && side.groups !== undefined;

  // Shared by the channel rows and the mixed Unread section. Direct messages there receive these
  // props too, and PhoneRow ignores them by checking the kind. The Direct messages section does
  // not pass them.
  const ofChannel = {
    onArchive: archive.ask,
    picking: archive.picking,
    onHold: canGroup ? (channelId: string) => openDialog({ name: 'moveToGroup', channelId }) : undefined,
  };
  const unread = unreadConversations(side);
  // The rest are the channels that no group took in; in the tests, tea and board.
  const { groups, rest } = sidebarSections(side);
  return (
    <>
      {archive.picking && <ChoosingBar picking={archive.picking} />}
      {unread.length > 0 && (
        <Section title={translate('Unread')}>
          {unread.map((c) => (
            <PhoneRow key={c.id} c={c} online={isOnline(c)} avatar={c.kind !== 'channel'} {...ofChannel} />
          ))}
        </Section>
      )}
      {groups.map(({ group, channels }, place) => {
        // Folding a group filters its rows instead of removing them: with on-call at 0 and vans at
        // 3 unread, vans stays. The two sections below drop their whole content when folded.
        const isFolded = folded[`g:${group.id}`] ?? false;
        // Used by the group's menu and by the row that an empty, open group shows to members.
        const edit = () => openDialog({ name: 'channelGroup', groupId: group.id });
        return (
          <Section
            key={group.id}
            title={group.name}
            folded={isFolded}
            onToggle={() => toggle(`g:${group.id}`)}
            tools={
              isMember && (
                <ChannelGroupMenu
                  group={group}
                  first={place === 0}
                  last={place === groups.length - 1}
                  onEdit={edit}
                />
              )
            }
          >
            {/* What is unread never hides. */}
            {channels
              .filter(({ unread }) => !isFolded || unread > 0)
              .map((c) => (
                <PhoneRow key={c.id} c={c} {...ofChannel} />
              ))}
            {channels.length === 0 && !isFolded && isMember && (
              <ActionRow icon={<Plus />} onClick={edit}>
                {translate('Add channels')}
              </ActionRow>
            )}
          </Section>
        );
      })}
      <Section
        title={groups.length > 0 ? translate('Other channels') : translate('Channels')}
        folded={folded.channels ?? false}
        onToggle={() => toggle('channels')}
      >
        {!folded.channels && (
          <>
            {rest.map((c) => (
              <PhoneRow key={c.id} c={c} {...ofChannel} />
            ))}
            {isMember && (
              <Link to="/app/chat" className={classes(panel.row, style.action)}>
                <Compass />
                {translate('Browse or add channels')}
              </Link>
            )}
            {canGroup && side.channels.length > 0 && (
              <ActionRow icon={<FolderPlus />} onClick={() => openDialog({ name: 'channelGroup' })}>
                {translate('Group your channels')}
              </ActionRow>
            )}
          </>
        )}
      </Section>
      {(isMember || side.direct.length > 0) && (
        <Section
          title={translate('Direct messages')}
          folded={folded.direct ?? false}
          onToggle={() => toggle('direct')}
        >
          {!folded.direct && (
            <>
              {side.direct.map((c) => (
                <PhoneRow key={c.id} c={c} online={isOnline(c)} avatar />
              ))}
              {isMember && (
                <ActionRow icon={<SquarePen />} onClick={() => openDialog({ name: 'newMessage' })}>
                  {translate('Start a new message')}
                </ActionRow>
              )}
            </>
          )}
        </Section>
      )}
      <ScheduledNavLink phone />
      {archive.dialog}
    </>
  );
}

type SectionProps = {
  title: string;
  /**
   * Counts as open when left out.
   */
  folded?: boolean;
  /** Sections without it do not fold. */
  onToggle?: () => void;
  /**
   * Drawn beside the heading, outside its button, so pressing a tool does not fold the section.
   */
  tools?: ReactNode;
  children: ReactNode;
};

/**
 * Does not hide its children: folded only sets what the heading button announces. The caller
 * decides which rows remain, which is how a folded group can still show unread channels. A new
 * folding section must therefore leave out its own content.
 */
function Section({ title, folded = false, onToggle, tools, children }: SectionProps) {
  return (
    <section>
      <div className={style.heading}>
        <h2>
          {onToggle ? (
            <button type="button" aria-expanded={!folded} onClick={onToggle}>
              {title}
              <ChevronDown />
            </button>
          ) : (
            title
          )}
        </h2>
        {tools}
      </div>
      <div className={classes(panel.panel, panel.rows, style.rows)}>{children}</div>
    </section>
  );
}

/**
 * A button shaped like the other rows, for actions that open a dialog; the browse row, which goes
 * to a page, is a Link with the same classes.
 */
function ActionRow({
  icon,
  onClick,
  children,
}: {
  icon: ReactNode;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <button type="button" className={classes(panel.row, style.action)} onClick={onClick}>
      {icon}
      {children}
    </button>
  );
}

/**
 * Takes a choice that is under way, so the caller must check picking for null first.
 */
function ChoosingBar({ picking }: { picking: NonNullable<ArchiveForEveryone['picking']> }) {
  const { ids, done, archive } = picking;
  // The status role lets screen readers hear the count change. With nothing ticked the bar stays
  // and Archive is disabled; it goes away when picking becomes null, which the close button asks
  // for through done.
  return (
    <div role="toolbar" aria-label={translate('Channels to archive')} className={style.choosing}>
      <IconButton label={translate('Stop choosing')} icon={<X />} onClick={done} />
      <span role="status">{translate('{n} chosen', { n: ids.length })}</span>
      <Button variant="danger" size="sm" disabled={ids.length === 0} onClick={archive}>
        {translate('Archive')}
      </Button>
    </div>
  );
}
