/*
 * Puts both links to Halvo Time into one panel: who is on the clock, and time off requests. The
 * time off part sends an events address to the server and gets back a code to paste in Halvo Time.
 * Two sources drive what it shows: the link query says whether it is connected, and the connecting
 * mutation holds the code or the error. Disconnecting resets that mutation, so a code for an ended
 * link does not stay on screen.
 */
import { useMutation } from '@tanstack/react-query';
import { Link2, Timer } from 'lucide-react';
import { useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { SecretOnceBox } from '../secret-once-box.tsx';
import { connectTimeOff, endTimeOff, useTimeOffLink } from './queries.ts';
import { DisconnectTime, TimeClockSettings } from './time-clock-settings.tsx';
import style from './time-tracker.module.css';

/** The team's time tracker: who is on the clock, and time off that is answered in chat. */
export function TimeTrackerSection() {
  return (
    <section className={panel.panel} aria-labelledby="time-tracker">
      <header className={panel.head}>
        <h2 id="time-tracker" className={style.heading}>
          <Timer />
          {inEnglish('Halvo Time')}
        </h2>
      </header>
      <div className={style.groups}>
        <TimeClockSettings />
        <TimeOffSettings />
      </div>
    </section>
  );
}

function TimeOffSettings() {
  const { data, error } = useTimeOffLink();
  const [typed, setTyped] = useState('');
  // Success clears the typed address but does not write the link query. The row that says
  // connected therefore appears when that query is next read, while the code shows at once.
  const connecting = useMutation({
    mutationFn: () => connectTimeOff(typed.trim()),
    onSuccess: () => setTyped(''),
  });
  // The code lives only in this mutation's state, so it is gone after leaving the page, after
  // disconnecting, or once another attempt begins. Keep it out of the query cache, or the promise
  // that it is not seen again would no longer hold.
  const code = connecting.data?.code;
  // After a lost answer it may be connected, with a code that nobody has seen: the next press makes another.
  const isConnected = data?.connected && !connecting.error;
  // Without data there is either an error or a skeleton, and neither the form nor the connected
  // row. If a later refresh fails, the earlier data stays in view and that error is not shown. The
  // code box depends on none of this.
  return (
    <section tabIndex={-1} className={style.group} aria-labelledby="time-off">
      <h3 id="time-off">{inEnglish('Time off requests')}</h3>
      <p dir="auto" className={text.muted}>
        {inEnglish(
          'Time off requests from Halvo Time show up here as approval cards. An answer in either place shows in both.',
        )}
      </p>
      {!data && (error ? <ErrorNotice error={error} /> : <SkeletonRows rows={1} />)}
      {code && (
        <SecretOnceBox label={inEnglish('Connection code')} secret={code}>
          {inEnglish('Paste this code in Halvo Time. You will not see it again.')}
        </SecretOnceBox>
      )}
      {data && isConnected && (
        <div className={style.link}>
          <div dir="auto">
            <b>{inEnglish('Connected to Halvo Time')}</b>
            <small>
              {data.eventsHost
                ? inEnglish('Events go to ') + data.eventsHost
                : inEnglish('Events address saved')}
              {data.createdAt && inEnglish(' · connected ')}
              <bdi>{data.createdAt && formatDateTime(data.createdAt)}</bdi>
            </small>
          </div>
          <Badge tone="good" dot>
            {inEnglish('Connected')}
          </Badge>
          <DisconnectTime
            end={endTimeOff}
            then={connecting.reset}
            text={inEnglish(
              'Time off requests stop making approval cards here, and Halvo Time stops sending answers. Cards already here stay, and nothing in Halvo Time changes.',
            )}
          />
        </div>
      )}
      {data && !isConnected && (
        <form
          aria-label={inEnglish('Connect Halvo Time')}
          className={style.group}
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page, losing
            // the typed address.
            event.preventDefault();
            // A second submit while one is pending would ask for a second code, and this mutation
            // shows the latest answer alone. An address of nothing but spaces trims to an empty
            // string and is not sent.
            if (typed.trim() && !connecting.isPending) connecting.mutate();
          }}
        >
          <ErrorNotice error={connecting.error} />
          <TextField
            dir="ltr"
            inputMode="url"
            autoComplete="off"
            label={inEnglish('Events address from Halvo Time')}
            placeholder={inEnglish('https://time.halvo.example/hooks/…')}
            hint={inEnglish('In Halvo Time, open Settings, then Connections, and copy it.')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <div>
            <Button type="submit" icon={<Link2 />} busy={connecting.isPending} disabled={typed.trim() === ''}>
              {inEnglish('Connect')}
            </Button>
          </div>
        </form>
      )}
    </section>
  );
}
