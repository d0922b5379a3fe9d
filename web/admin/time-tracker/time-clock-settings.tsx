/*
 * Shows the state of the link that tells who is on the clock, and lets people connect or
 * disconnect it. The link query decides between the connected row and the connect button, while
 * the query string carries the outcome of a trip to Halvo Time: a success becomes a toast, a known
 * error code a notice. The disconnect button with its confirmation takes the ending call from its
 * caller, so the time off link uses it too.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Link, useSearchParams } from 'react-router';
import type { TimeSuiteLink } from '#shared/records/time-tracker.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { isTimeConnectError, timeConnectErrorTexts } from './connect-errors.ts';
import { endTimeSuite, useTimeSuiteLink } from './queries.ts';
import style from './time-tracker.module.css';

/** The link that tells who is on the clock. Whoever allowed it on Halvo Time's page comes back here. */
export function TimeClockSettings() {
  const { data, error } = useTimeSuiteLink();
  const [address, setAddress] = useSearchParams();
  const toast = useToast();
  const isBack = address.get('halvo_time') === 'connected';
  // As an effect event, this reads the current toast and setAddress without making them
  // dependencies, so the effect below runs on a change of isBack and not on every render.
  const welcome = useEffectEvent(() => {
    toast(inEnglish('Halvo Time connected'));
    // Empties the whole query string, so a reload does not toast again. Replacing the history
    // entry keeps Back from returning to the address that still says connected.
    setAddress({}, { replace: true });
  });
  useEffect(() => {
    if (isBack) welcome();
  }, [isBack]);
  // Anyone can type this value, so it passes the guard before the lookup: halvo_time_error=expired
  // shows its sentence, an unlisted code shows nothing.
  const problem = address.get('halvo_time_error');
  return (
    <section tabIndex={-1} className={style.group} aria-labelledby="time-clock">
      <h3 id="time-clock">{inEnglish('Who is on the clock')}</h3>
      <p dir="auto" className={text.muted}>
        {inEnglish(
          'Next to team members’ names: On the clock, On break, On leave or Off, with a Clock in shortcut for each person. Halvo Varno reads it from Halvo Time about once a minute.',
        )}
      </p>
      {isTimeConnectError(problem) && <Notice kind="error">{timeConnectErrorTexts[problem]}</Notice>}
      {!data && (error ? <ErrorNotice error={error} /> : <p role="status">{inEnglish('Loading…')}</p>)}
      {data && (data.connected ? <Connected link={data} /> : <Connect link={data} />)}
    </section>
  );
}

type LinkProps = { link: TimeSuiteLink };

function Connected({ link: { vavadoName, connectedAt } }: LinkProps) {
  return (
    <div className={style.link}>
      <div dir="auto">
        {inEnglish('Connected to ')}
        <b dir="auto">{vavadoName ?? inEnglish('Halvo Time')}</b>
        {connectedAt && (
          <small>
            {inEnglish('Connected ')}
            <bdi>{formatDateTime(connectedAt)}</bdi>
          </small>
        )}
      </div>
      <Badge tone="good" dot>
        {inEnglish('Connected')}
      </Badge>
      <DisconnectTime
        end={endTimeSuite}
        text={inEnglish(
          'Who is on the clock and the Clock in shortcut stop showing in Halvo Varno. To end it in Halvo Time too, disconnect Halvo Varno there under Settings, Connections.',
        )}
      />
    </div>
  );
}

/**
 * An endedAt means there was a connection that Halvo Time ended, so a warning comes before the
 * button. Without it the button stands alone. The name may be missing, and then the word "to" is
 * left out as well.
 */
function Connect({ link: { vavadoName, endedAt } }: LinkProps) {
  return (
    <>
      {endedAt && (
        <Notice kind="warn">
          <bdi>
            {inEnglish('Halvo Time ended this connection')}
            {vavadoName && inEnglish(' to ')}
            <bdi>{vavadoName}</bdi>
            {inEnglish(' on ')}
            <bdi>{formatDateTime(endedAt)}</bdi>
            {inEnglish('. Connect again to show who is on the clock.')}
          </bdi>
        </Notice>
      )}
      <div>
        <Link to="/app/connect/halvo-time" className={buttonLook()}>
          {inEnglish('Connect Halvo Time')}
        </Link>
      </div>
    </>
  );
}

/**
 * The optional then is for state the caller must drop along with the link: the time off settings
 * pass the reset that clears their connection code.
 */
type DisconnectProps = { end: () => Promise<unknown>; text: string; then?: () => void };

/** Both links to Halvo Time end so. */
export function DisconnectTime({ end, text, then }: DisconnectProps) {
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // The dialog closes here and not on the press, so it stays open and busy while the request runs.
  const ending = useAction(end, () => {
    setAsking(false);
    then?.();
    toast(inEnglish('Halvo Time disconnected'));
  });
  return (
    <>
      <Button variant="ghost" size="sm" onClick={() => setAsking(true)}>
        {inEnglish('Disconnect')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={inEnglish('Disconnect Halvo Time?')}
        text={text}
        confirmLabel={inEnglish('Disconnect')}
        danger
        busy={ending.isPending}
        onConfirm={() => ending.mutate()}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
