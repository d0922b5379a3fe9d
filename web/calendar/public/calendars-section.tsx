import { CalendarDays } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useSearchParams } from 'react-router';
import type { CalendarConnection } from '#shared/records/calendars.ts';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '#web/mail/public/browser-wait-notice.tsx';
import style from '../calendar.module.css';
import { useConnectCalendar } from '../connect-calendar.ts';
import { connectErrorText } from '../connect-errors.ts';
import { disconnect, useCalendarStatus } from '../queries.ts';

/** The person's own calendars. Whoever allowed one on the provider's page comes back here. */
export function CalendarsSection() {
  const { data, error } = useCalendarStatus();
  const [address, setAddress] = useSearchParams();
  const toast = useToast();
  const isBack = address.get('calendar') === 'connected';
  const welcome = useEffectEvent(() => {
    toast(translate('Calendar connected'));
    setAddress({}, { replace: true });
  });
  useEffect(() => {
    if (isBack) welcome();
  }, [isBack]);
  const problem = address.get('calendar_error');
  return (
    <section className={panel.panel}>
      <header className={panel.head}>
        <h2 className={style.heading}>
          <CalendarDays />
          {translate('Your calendars')}
        </h2>
      </header>
      {problem && (
        <div className={style.notice}>
          <Notice kind="error">{connectErrorText(problem, address.get('calendar_provider'))}</Notice>
        </div>
      )}
      <p className={style.lead}>
        {translate(
          'Connect a calendar so Sibbo can tell you what is on and find times when you are free. Sibbo only reads it. Teammates who ask Sibbo for a shared time see only when you are busy, never your events.',
        )}
      </p>
      {!data && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={2} />)}
      {data && (
        <ul className={panel.rows}>
          {data.map((calendar) => (
            <CalendarProviderRow key={calendar.provider} calendar={calendar} />
          ))}
        </ul>
      )}
    </section>
  );
}

function CalendarProviderRow({ calendar }: { calendar: CalendarConnection }) {
  const { provider, available, connected, email, problem } = calendar;
  const isGoogle = provider === 'google';
  const name = isGoogle ? translate('Google') : translate('Outlook');
  const connecting = useConnectCalendar();
  const connect = () => connecting.mutate(provider);
  return (
    <li className={classes(panel.row, style.provider)}>
      <div className={panel.text}>
        <b>{name}</b>
        {connected && (
          <small>
            <bdi>{email}</bdi>
            {isGoogle && (
              <>
                {' · '}
                {translate('Type|on the keyboard')} <kbd>{inEnglish('/calendar')}</kbd>{' '}
                {translate('in any conversation to see your day or make an event.')}
              </>
            )}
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
          <Disconnect calendar={calendar} name={name} />
        </>
      )}
      {!connected && available && (
        <Button variant="secondary" size="sm" busy={connecting.isPending} onClick={connect}>
          {isGoogle ? translate('Connect Google Calendar') : translate('Connect Outlook Calendar')}
        </Button>
      )}
      {problem && (
        <Notice kind="warn">
          <bdi>{problem}</bdi>
        </Notice>
      )}
      <BrowserWaitNotice waiting={connecting.isPending} />
    </li>
  );
}

function Disconnect({ calendar: { provider }, name }: { calendar: CalendarConnection; name: string }) {
  const isGoogle = provider === 'google';
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  const disconnecting = useAction(
    () => disconnect(provider),
    () => {
      setAsking(false);
      toast(
        isGoogle ? translate('Google Calendar disconnected') : translate('Outlook Calendar disconnected'),
      );
    },
  );
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        aria-label={translate('Disconnect {name}', { name })}
        onClick={() => setAsking(true)}
      >
        {translate('Disconnect')}
      </Button>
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
    </>
  );
}
