/*
 * Lists an app's incoming webhooks and makes or ends them, inside a fold. The chosen channel lives
 * in an unsent form kept per app; submitting it sends it through sendOnce to makeWebhook, and the
 * address that comes back is held in state and shown above the list. The list itself comes from
 * the app prop, so a row appears or goes only when a newer app is passed in.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { IncomingWebhook, IntegrationApp } from '#shared/records/apps.ts';
import { inEnglish } from '#shared/words.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { formatDateTime } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { SecretOnceBox } from '../secret-once-box.tsx';
import style from './apps.module.css';
import { endWebhook, makeWebhook } from './queries.ts';

/** The channels that can be chosen for an app. */
export const useOpenChannels = () =>
  useChatSidebar().data?.channels.filter(({ archived }) => !archived) ?? [];

const NO_CHANNEL = { channel: '' };

/** Addresses with which an app posts into channels. */
export function IncomingWebhooks({ app: { id, webhooks, events, commands } }: { app: IntegrationApp }) {
  const channels = useOpenChannels();
  // The key holds the app's id, so a channel picked for one app doesn't turn up in the form of
  // another.
  const { form, change, clear, sendOnce } = useUnsentForm(`app-webhook.${id}`, NO_CHANNEL);
  const { channel } = form;
  // It stays while the next one is being made.
  const [address, setAddress] = useState('');
  // sendOnce turns the bare conversation id into what makeWebhook takes, which is that id together
  // with the fields of an Attempt.
  const making = useMutation({
    mutationFn: (conversationId: string) =>
      sendOnce({ conversationId }, (webhook) => makeWebhook(id, webhook)),
    onSuccess: (made) => {
      setAddress(made);
      clear();
    },
  });
  // The fold starts open when there are webhooks to see, or when the app has no events and no
  // commands either. With 0 webhooks and 2 events it starts closed; with none of the three it
  // starts open.
  return (
    <Fold
      title={translate('Incoming webhooks: post into a channel')}
      startsOpen={webhooks.length > 0 || (events.length === 0 && commands.length === 0)}
    >
      {address && (
        <SecretOnceBox label={translate('Webhook address')} secret={address}>
          {translate('Anyone with this address can post into the channel. Send')}{' '}
          <code dir="ltr">{inEnglish('{"text": "Hello"}')}</code> {translate('to it as JSON.')}
        </SecretOnceBox>
      )}
      {webhooks.length > 0 && (
        <ul className={style.rows}>
          {webhooks.map((webhook) => (
            <WebhookRow key={webhook.id} appId={id} webhook={webhook} />
          ))}
        </ul>
      )}
      <form
        className={style.line}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // The empty value belongs to "Choose a channel" and is never sent. A submit while a
          // request is under way starts nothing.
          if (channel && !making.isPending) making.mutate(channel);
        }}
      >
        <ErrorNotice error={making.error} />
        <Select
          label={translate('Channel')}
          value={channel}
          onChange={({ target }) => change({ channel: target.value })}
        >
          <option value="">{translate('Choose a channel')}</option>
          {channels.map(({ id: its, title }) => (
            <option key={its} value={its}>
              #{title}
            </option>
          ))}
        </Select>
        <Button type="submit" variant="secondary" busy={making.isPending} disabled={!channel}>
          {translate('Make a webhook')}
        </Button>
      </form>
    </Fold>
  );
}

function WebhookRow({ appId, webhook }: { appId: string; webhook: IncomingWebhook }) {
  const { id, conversation, createdAt, lastUsedAt } = webhook;
  const toast = useToast();
  // Each row has its own action, so only the button that was pressed shows as busy.
  const ending = useAction(
    () => endWebhook(appId, id),
    () => toast(translate('Webhook turned off')),
  );
  return (
    <li>
      <div>
        {translate('Posts in')} <b dir="auto">{conversation.title ?? translate('Private channel')}</b>
        <small>
          {translate('Made {date}', { date: formatDateTime(createdAt) })} ·{' '}
          {lastUsedAt ? <LastUsed at={lastUsedAt} /> : translate('not used yet')}
        </small>
      </div>
      <Button variant="ghost" size="sm" busy={ending.isPending} onClick={() => ending.mutate()}>
        {translate('Turn off')}
      </Button>
    </li>
  );
}

/**
 * A component of its own because useAgoText is a hook: a row needs it only when lastUsedAt is set,
 * and a hook can't be called conditionally.
 */
const LastUsed = ({ at }: { at: string }) => translate('last used {when}', { when: useAgoText(at) });
