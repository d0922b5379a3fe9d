/*
 * Offers the channels in which the person may post and shares the board in the chosen one. The
 * choice lives in the form; submitting runs it through `sendOnce`, which completes the request
 * that `shareInChat` sends. Success empties the choice and shows a toast, while a failure leaves
 * it standing with the error under the form, so the same channel can be tried again.
 */
import { useMutation } from '@tanstack/react-query';
import { Share } from 'lucide-react';
import { type SubmitEvent, useState } from 'react';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { createStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { shareInChat } from '../queries.ts';
import { BoardError } from './board-error.tsx';
import style from './host-controls.module.css';

/** Posts the board's name and address in a channel. */
export function ShareToChannelForm({ boardId }: { boardId: string }) {
  const toast = useToast();
  const { data: side } = useChatSidebar();
  const [conversationId, setConversationId] = useState('');
  // Made once per mounted form by the lazy initializer, so that a second try finds the attempts of
  // the first; a store made on each render would forget them.
  const [attempts] = useState(() => createStore(NO_ATTEMPTS));
  const sharing = useMutation({
    mutationFn: () => sendOnce(attempts, { conversationId }, (sharing) => shareInChat(boardId, sharing)),
    onSuccess: () => {
      setConversationId('');
      toast(translate('Shared in the channel'));
    },
  });
  // Until the sidebar has loaded, `side` is undefined and the placeholder is the one option.
  const channels = side?.channels.filter(({ can, archived }) => can.post && !archived) ?? [];
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // The empty value of the placeholder is no channel, and a submit during a running share must
    // not start a second one.
    if (conversationId && !sharing.isPending) sharing.mutate();
  };
  return (
    <form className={style.part} onSubmit={submit}>
      <div className={style.share}>
        <Select
          label={translate('Share in a channel')}
          value={conversationId}
          onChange={({ target }) => setConversationId(target.value)}
        >
          <option value="">{translate('Choose a channel')}</option>
          {channels.map(({ id, title }) => (
            <option key={id} value={id}>{`# ${title}`}</option>
          ))}
        </Select>
        <Button
          type="submit"
          variant="secondary"
          icon={<Share />}
          disabled={!conversationId}
          busy={sharing.isPending}
        >
          {translate('Share')}
        </Button>
      </div>
      <BoardError error={sharing.error} />
    </form>
  );
}
