/*
 * Lists the unarchived channels with a level select each, and below them the muted direct
 * conversations with a button to unmute. Both lists come from the chat sidebar's data and save
 * through one function, which reports by toast or error notice. No local copy of a level is kept,
 * so a new choice shows once the sidebar's data has changed.
 */
import { BellOff, Hash } from 'lucide-react';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { putNotifyLevel } from '../queries.ts';
import { Section } from './section.tsx';
import style from './settings.module.css';

export function ChannelNotifySection() {
  const side = useChatSidebar().data;
  const toast = useToast();
  const [error, setError] = useState<unknown>();
  const channels = side?.channels.filter(({ archived }) => !archived) ?? [];
  // Direct conversations appear only while muted, so an unmuted one drops out of the list when the
  // sidebar's data catches up.
  const muted = side?.direct.filter(({ notify }) => notify === 'muted') ?? [];
  // Also covers loading, when both lists are empty. Two archived channels and one direct
  // conversation at 'all' give 0 + 0, so nothing is drawn.
  if (channels.length + muted.length === 0) return null;

  // Channels pass the level picked in their select, the Unmute button passes 'all'. A failed
  // request is caught inside, which is why the callers can drop the promise with void.
  const choose = async (conversation: Conversation, level: NotifyLevel) => {
    // Clears the last failure, so its notice does not stay above a later success.
    setError(undefined);
    try {
      // The toast waits for the server's acceptance. On failure there is nothing to roll back,
      // because no level was changed locally.
      await putNotifyLevel(conversation.id, level);
      const name = conversationTitle(conversation);
      toast(
        level === 'muted'
          ? translate('Muted {name}. Mentions still reach you.', { name })
          : translate('Saved.'),
      );
    } catch (failure) {
      setError(failure);
    }
  };

  return (
    <Section
      title={translate('Channels')}
      lead={translate(
        'For each channel: every new message, only when you are mentioned, or muted. Also in each channel’s menu.',
      )}
    >
      <ErrorNotice error={error} />
      <ul aria-label={translate('Notifications for each channel')} className={style.list}>
        {channels.map((channel) => (
          <li key={channel.id}>
            <Hash />
            <span className={style.name} dir="auto">
              {channel.title}
            </span>
            <span className={style.select}>
              <Select
                label={
                  <span className={text.hidden}>
                    {translate('Notifications for #{name}', { name: channel.title })}
                  </span>
                }
                value={channel.notify}
                disabled={channel.rule?.locked}
                title={
                  channel.rule?.locked
                    ? translate('This channel’s notifications are set for everyone by its manager.')
                    : undefined
                }
                onChange={({ target }) => void choose(channel, target.value as NotifyLevel)}
              >
                <option value="all">{translate('All new messages')}</option>
                <option value="mentions">{translate('Only @mentions')}</option>
                <option value="muted">{translate('Muted|notifications')}</option>
              </Select>
            </span>
          </li>
        ))}
        {muted.map((conversation) => (
          <li key={conversation.id}>
            <BellOff />
            <span className={style.name}>
              <bdi>{conversation.title}</bdi> {translate('(muted)')}
            </span>
            <Button size="sm" variant="secondary" onClick={() => void choose(conversation, 'all')}>
              {translate('Unmute')}
            </Button>
          </li>
        ))}
      </ul>
    </Section>
  );
}
