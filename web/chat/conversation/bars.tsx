/** What stands in the composer's place where nothing can be written. */
import { useMutation } from '@tanstack/react-query';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useArchiveForEveryone } from '../channels/archive.tsx';
import { joinChannel } from '../channels/queries.ts';
import style from './conversation.module.css';

type BarProps = { conversation: Conversation };

export function ArchivedBar({ conversation }: BarProps) {
  const { restore } = useArchiveForEveryone();
  const name = conversationTitle(conversation);
  return (
    <div role="status" className={style.bar}>
      <p>{translate('{name} is archived. Nothing new can be written here.', { name })}</p>
      {conversation.can.manage && (
        <Button variant="secondary" onClick={() => restore(conversation)}>
          {translate('Restore for everyone')}
        </Button>
      )}
    </div>
  );
}

export function ChannelJoinBar({ conversation }: BarProps) {
  const joining = useMutation({ mutationFn: () => joinChannel(conversation.id) });
  const name = conversationTitle(conversation);
  return (
    <div className={style.bar}>
      <ErrorNotice error={joining.error} />
      <p>{translate('You are reading {name}. Join to write here and see it in your sidebar.', { name })}</p>
      <Button busy={joining.isPending} onClick={() => joining.mutate()}>
        {translate('Join {name}', { name })}
      </Button>
    </div>
  );
}
