/*
 * Shows the facts about a conversation in a side panel: what a channel is for, its people, its
 * email address, the pinned messages and whatever sections other features add. Everything but the
 * pins and those sections is read from the conversation passed in. Changes are not made here but
 * handed up through onSettings, and a click on a pin goes out through onJump.
 */
import { Hash, Lock } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import type { OpenSettings } from '../../channels/settings-dialogs.tsx';
import type { JumpTarget } from '../../data/jump-target.ts';
import { ChatSidePanel, takesTheRoom } from '../../side-panel.tsx';
import { FeatureParts } from '../feature-parts.tsx';
import style from './about.module.css';
import { ConversationPeople } from './conversation-people.tsx';
import { PinnedMessages } from './pinned-messages.tsx';

type ConversationAboutPanelProps = {
  conversation: Conversation;
  /** It opens at its list of people. */
  atPeople: boolean;
  onClose: () => void;
  onJump: (target: JumpTarget) => void;
  onSettings: OpenSettings;
};

export function ConversationAboutPanel({
  conversation,
  atPeople,
  onClose,
  onJump,
  onSettings,
}: ConversationAboutPanelProps) {
  const { id, kind, members, emailAddress } = conversation;
  const people = useRef<HTMLDivElement>(null);
  // Scrolls to the people once when the panel opens with atPeople, and again if atPeople turns
  // from false to true. While it stays true, later renders do not scroll, so the reader keeps
  // their place.
  useEffect(() => {
    if (!atPeople) return undefined;
    // Waiting for the next frame lets the panel be laid out before it scrolls. Without members the
    // section is not rendered and the ref stays null, hence the optional call. The clean-up
    // cancels a frame that has not come yet, for instance when the panel is closed at once.
    const frame = requestAnimationFrame(() => people.current?.scrollIntoView({ block: 'start' }));
    return () => cancelAnimationFrame(frame);
  }, [atPeople]);
  return (
    <ChatSidePanel
      label={translate('About this conversation')}
      closeLabel={translate('Close about this conversation')}
      title={conversationTitle(conversation)}
      onClose={onClose}
    >
      <div className={style.about}>
        {kind === 'channel' && <WhatBelongsHere conversation={conversation} onSettings={onSettings} />}
        {members.length > 0 && (
          <section ref={people} tabIndex={-1}>
            <ConversationPeople conversation={conversation} onAdd={() => onSettings('add')} />
          </section>
        )}
        {emailAddress && (
          <section>
            <h3>{translate('Email address')}</h3>
            <p>
              {translate('Email sent or forwarded to')} <code>{emailAddress}</code>{' '}
              {translate('appears in this channel.')}
            </p>
          </section>
        )}
        <PinnedMessages
          conversationId={id}
          onOpen={(pin) => {
            // If takesTheRoom() says yes, the panel is closed before the jump, so that it does not
            // stand in front of the message; otherwise it stays open and more pins can be
            // followed.
            if (takesTheRoom()) onClose();
            onJump(pin);
          }}
        />
        <FeatureParts part="AboutSection" conversation={conversation} />
      </div>
    </ChatSidePanel>
  );
}

function WhatBelongsHere({
  conversation,
  onSettings,
}: Pick<ConversationAboutPanelProps, 'conversation' | 'onSettings'>) {
  // The field private needs another name here, since private is a reserved word in modules. An
  // archived channel gets no edit button, whatever the rights; otherwise either manage or rename
  // is enough.
  const { description, private: isPrivate, archived, can } = conversation;
  return (
    <section>
      <header>
        <h3>{translate('What belongs here')}</h3>
        {!archived && (can.manage || can.rename) && (
          <Button variant="ghost" size="sm" onClick={() => onSettings('edit')}>
            {translate('Edit channel')}
          </Button>
        )}
      </header>
      {description ? <ContactText text={description} /> : <p>{translate('No description yet.')}</p>}
      <p className={style.visibility}>
        {isPrivate ? <Lock /> : <Hash />}
        {isPrivate
          ? translate('Private channel: only people added to it can see it.')
          : translate('Open channel: anyone on the team can find, read and join it.')}
      </p>
    </section>
  );
}
