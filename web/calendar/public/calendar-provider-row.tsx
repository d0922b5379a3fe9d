/*
 * Draws one calendar provider as a list row and lets the person connect, reconnect or disconnect
 * it. The status passed in decides which badge, buttons and notices appear. Connecting and
 * reconnecting run the same mutation, so they share one busy state and one waiting notice.
 * Disconnecting goes through a confirmation dialog; a hook below the row keeps its open state,
 * request and error, and the row only places what that hook returns.
 */
import { useMutation } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import type { CalendarConnection } from '#shared/records/calendars.ts';
import type { CalendarProvider } from '#shared/vocabulary/calendars.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '#web/mail/public/browser-wait-notice.tsx';
import style from '../calendar.module.css';
import { useConnectCalendar } from '../connect-calendar.ts';
import { disconnect } from '../queries.ts';

/**
 * Widens `problem` so that a caller may know only that something is wrong. With `true` the row
 * shows the "Connect again" badge and the Reconnect button; a string does the same and is also
 * shown as a warning. Null, false and an empty string leave the badge at "Connected".
 */
type CalendarProviderRowProps = {
  /** `problem`: why it has to be connected again, where that is known. */
  calendar: Omit<CalendarConnection, 'problem'> & { problem: string | boolean | null };
  /** On the button that connects it, where "Connect" does not say enough. */
  connectText?: string;
  /** Beside the address of a connected one. */
  hint?: ReactNode;
};

/** A person's own calendar at Google or Microsoft, connected or not. */
export function CalendarProviderRow({ calendar, connectText, hint }: CalendarProviderRowProps) {
  const { provider, available, connected, email, problem } = calendar;
  // Whatever is not `google` is named Outlook, here and in the dialog below, so a third provider
  // would need its own case in each of these places.
  const name = provider === 'google' ? translate('Google') : translate('Outlook');
  const connecting = useConnectCalendar();
  const disconnecting = useDisconnect(provider);
  // Serves both Connect and Reconnect. The row never shows the two together, because one needs
  // `connected` and the other its opposite.
  const connect = () => connecting.mutate(provider);
  return (
    <li className={classes(panel.row, style.provider)}>
      <div className={panel.text}>
        <b>{name}</b>
        {connected && (
          <small>
            <bdi>{email}</bdi>
            {hint && <> · {hint}</>}
          </small>
        )}
        {!connected && !available && <small>{translate('Not set up yet')}</small>}
      </div>
      {connected && (
        <>
          <Badge tone={problem ? 'bad' : 'good'} dot>
            {problem ? translate('Connect again') : translate('Connected')}
          </Badge>
          {problem && (
            <Button
              size="sm"
              busy={connecting.isPending}
              aria-label={translate('Reconnect {name}', { name })}
              onClick={connect}
            >
              {translate('Reconnect')}
            </Button>
          )}
          <Button
            variant="ghost"
            size="sm"
            aria-label={translate('Disconnect {name}', { name })}
            onClick={disconnecting.ask}
          >
            {translate('Disconnect')}
          </Button>
        </>
      )}
      {!connected && available && (
        <Button
          variant="secondary"
          size="sm"
          busy={connecting.isPending}
          aria-label={connectText ? undefined : translate('Connect {name}', { name })}
          onClick={connect}
        >
          {connectText ?? translate('Connect')}
        </Button>
      )}
      {typeof problem === 'string' && (
        <Notice kind="warn">
          <bdi>{translateSaid(problem)}</bdi>
        </Notice>
      )}
      <ErrorNotice error={disconnecting.error} />
      <BrowserWaitNotice waiting={connecting.isPending} />
      {disconnecting.question}
    </li>
  );
}

/**
 * Keeps the question and the request together: `ask` only opens the dialog, and the request leaves
 * when the person confirms. The caller has to render `question`, or `ask` would have no visible
 * effect.
 */
function useDisconnect(provider: CalendarProvider) {
  const isGoogle = provider === 'google';
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  const disconnecting = useMutation({
    mutationFn: () => disconnect(provider),
    onSuccess: () =>
      toast(
        isGoogle ? translate('Google Calendar disconnected') : translate('Outlook Calendar disconnected'),
      ),
    // Runs after a failure too. The dialog closes either way, and the error is then read in the
    // row's own notice, where it stays until the next attempt.
    onSettled: () => setAsking(false),
  });
  return {
    ask: () => setAsking(true),
    error: disconnecting.error,
    question: (
      <ConfirmDialog
        open={isAsking}
        title={
          isGoogle ? translate('Disconnect Google Calendar?') : translate('Disconnect Outlook Calendar?')
        }
        text={
          isGoogle
            ? translate(
                'Your events stay in Google Calendar. Halvo Varno forgets its permission and asks Google to remove it too.',
              )
            : translate('Your events stay in Outlook. Halvo Varno forgets its permission.')
        }
        confirmLabel={translate('Disconnect')}
        danger
        busy={disconnecting.isPending}
        onConfirm={() => disconnecting.mutate()}
        onCancel={() => setAsking(false)}
      />
    ),
  };
}
