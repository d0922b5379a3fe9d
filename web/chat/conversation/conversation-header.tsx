/*
 * Draws the top of an open conversation: its title, a line on what it is and who is in it, and the
 * buttons for panels and settings. The open panel is not kept here. It comes in as a prop, the
 * buttons work out from it whether they look pressed, and a click asks the owner for another
 * panel, or for null if that one is open already. Feature panels come from a list, so a new entry
 * gets its button without a change here.
 */
import { ChevronLeft, Info, UsersRound } from 'lucide-react';
import { Link } from 'react-router';
import type { Conversation } from '#shared/records/chat.ts';
import { ConversationIcon, conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { membersText } from '../channels/conversation-rows.tsx';
import type { OpenSettings } from '../channels/settings-dialogs.tsx';
import { panels } from '../features.ts';
import style from './conversation.module.css';
import { FeatureParts } from './feature-parts.tsx';
import type { Panel } from './panels/panel.ts';
import { SettingsMenu } from './settings-menu.tsx';

/**
 * A panel of null means that none is open, and onPanel takes null to close it.
 */
type ConversationHeaderProps = {
  conversation: Conversation;
  panel: Panel | null;
  onPanel: (panel: Panel | null) => void;
  onSettings: OpenSettings;
};

/** Ahead: where one takes the place of another panel, the conversation must not grow in between. */
function fetchPanels(): void {
  // Panels without a preload are skipped. A failed download is swallowed here, because it was only
  // a head start and nobody has asked for the panel yet.
  for (const { Panel } of panels) Panel.preload?.().catch(() => {});
}

export function ConversationHeader({ conversation, panel, onPanel, onSettings }: ConversationHeaderProps) {
  // A memberCount of 0 hides the people button, and so does a direct conversation. The settings
  // menu waits for joining in a channel only; other kinds show it at once.
  const { kind, title, joined, memberCount } = conversation;
  const isAbout = panel?.kind === 'about';
  // The people button and the about button share one panel. If it is open but not at the people,
  // the people button moves it there; if it is at the people already, the same button closes it.
  // The about button closes it in both cases.
  const isAtPeople = isAbout && panel.atPeople;
  const isOpen = (name: string) => panel?.kind === 'feature' && panel.name === name;
  // The settings menu gets this function too, so an entry there and the button here open and close
  // the same panel by its name.
  const toggle = (name: string) => onPanel(isOpen(name) ? null : { kind: 'feature', name });
  // Serves as label and tooltip of the heading, whose visible title may be clipped.
  const name = conversationTitle(conversation);
  return (
    <header className={style.head} onPointerEnter={fetchPanels} onFocus={fetchPanels}>
      <Link to="/app/home" aria-label={translate('Back to Home')} className={style.back}>
        <ChevronLeft className="icon-flip" />
      </Link>
      <div className={style.title}>
        <h1 tabIndex={-1} aria-label={name} title={name}>
          <ConversationIcon conversation={conversation} />
          <span dir="auto" className={text.clip}>
            {title}
          </span>
        </h1>
        <SubLine conversation={conversation} />
      </div>
      <FeatureParts part="HeadButton" conversation={conversation} />
      {panels.map(({ name, icon, label }) => (
        <IconButton
          key={name}
          label={translate(label)}
          icon={icon}
          aria-pressed={isOpen(name)}
          onClick={() => toggle(name)}
        />
      ))}
      {memberCount > 0 && kind !== 'direct' && (
        <button
          type="button"
          aria-label={membersText(memberCount)}
          title={membersText(memberCount)}
          className={style.people}
          onClick={() => onPanel(isAtPeople ? null : { kind: 'about', atPeople: true })}
        >
          <UsersRound />
          {memberCount}
        </button>
      )}
      <IconButton
        label={translate('About and pinned')}
        icon={<Info />}
        aria-pressed={isAbout}
        onClick={() => onPanel(isAbout ? null : { kind: 'about' })}
      />
      {(joined || kind !== 'channel') && (
        <SettingsMenu conversation={conversation} onOpen={onSettings} onPanel={toggle} />
      )}
    </header>
  );
}

function SubLine({ conversation }: { conversation: Conversation }) {
  // Where subLine returns a single text, members is undefined, and neither the dot nor a second
  // part is drawn.
  const [about, members] = subLine(conversation);
  return (
    <p className={style.subLine} title={withDots([about, members])}>
      <span dir="auto" className={text.clip}>
        {about}
        {members && (
          <>
            {' · '}
            <bdi>{members}</bdi>
          </>
        )}
      </span>
      {conversation.kind === 'direct' && <FeatureParts part="HeadBadge" conversation={conversation} />}
      {conversation.notify === 'muted' && translate(' · muted')}
    </p>
  );
}

/** What it is, and who is in it. */
function subLine({ kind, self, description, private: isPrivate, memberCount }: Conversation): string[] {
  // Tested ahead of kind, so that a conversation with oneself does not read as a group or a direct
  // message.
  if (self) return [translate('Only you can see this. Good for reminders and notes.')];
  if (kind === 'group') return [translate('{n} people', { n: memberCount })];
  if (kind !== 'channel') return [translate('Direct message')];
  // An empty description falls back as well, which ?? would not do. A private channel without one,
  // with 3 members, gives “Private channel” and then the text for 3 members.
  const about = description || (isPrivate ? translate('Private channel') : translate('Open channel'));
  return [about, membersText(memberCount)];
}
