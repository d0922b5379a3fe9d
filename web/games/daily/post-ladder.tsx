/*
 * Offers to post a finished ladder to a channel, in three stages: a button, a choice of channel,
 * and a confirmation. The mutation's own state decides about the last one, so a failed post leaves
 * the choice open with its error above it.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { focusSection } from '../jump-to-section.ts';
import style from './daily.module.css';
import { postLadder } from './queries.ts';

/** Lets colleagues compare. Nobody reads how it was done. */
export function PostLadder({ day }: { day: string }) {
  // Channels where the viewer may not post are left out before a default is picked from them.
  const channels = useChatSidebar().data?.channels.filter(({ can }) => can.post) ?? [];
  const [isChoosing, setChoosing] = useState(false);
  const [chosen, setChosen] = useState('');
  const posting = useMutation({
    mutationFn: postLadder,
    // The button that was pressed is gone.
    onSuccess: () => focusSection('recess-daily-ladder'),
  });
  // Checked first, so the confirmation replaces both the button and the form for as long as this
  // stays mounted.
  if (posting.isSuccess) return <Notice kind="ok">{translate('Posted to the channel.')}</Notice>;
  if (!isChoosing) {
    return (
      <div>
        <Button variant="secondary" onClick={() => setChoosing(true)}>
          {translate('Post to channel')}
        </Button>
      </div>
    );
  }
  // Until a choice is made, and also when the chosen channel has left the list, the first one
  // counts. The select and the request both use this `channel`, so what is shown is what gets
  // posted.
  const channel = channels.find(({ id }) => id === chosen) ?? channels[0];
  if (!channel) return <p>{translate('Join a channel first, then post your result there.')}</p>;
  return (
    <>
      <ErrorNotice error={posting.error} />
      <div className={style.post}>
        <Select
          autoFocus
          label={translate('Channel')}
          value={channel.id}
          onChange={({ target }) => setChosen(target.value)}
        >
          {channels.map((one) => (
            <option key={one.id} value={one.id}>
              {conversationTitle(one)}
            </option>
          ))}
        </Select>
        <Button busy={posting.isPending} onClick={() => posting.mutate({ day, conversationId: channel.id })}>
          {translate('Post')}
        </Button>
      </div>
    </>
  );
}
