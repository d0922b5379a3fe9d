/*
 * Starts the connection to Halvo Time and sends the browser to the address that the server answers
 * with. Only people who may manage get the part that does this; others read whom to ask. That part
 * posts as soon as it mounts, then either leaves the page, offers a link when framed, or shows the
 * error with a retry. In the desktop or native app it posts nothing and points to a web browser.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useEffectEvent } from 'react';
import { Link } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import { isFramed, isNativeApp, varnoDesktop } from '#web/foundation/host.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { asEnglish } from '#web/foundation/words.ts';
import { startTimeSuite } from './queries.ts';

/** Takes an Owner or Administrator to Halvo Time, which asks them and sends them back to Apps and API. */
export function TimeConnectPage() {
  // This check also decides whether a request is sent at all, because Start posts from an effect
  // on mount. Rendering Start without it would post for everyone who opens the page.
  const can = useCan()('varno.manage');
  return (
    <>
      <PageHead
        title={inEnglish('Connect Halvo Time')}
        lead={asEnglish(
          inEnglish(
            'See who is on the clock, on a break, on leave or off next to their names, with a Clock in shortcut that opens Halvo Time.',
          ),
        )}
      />
      <div className={panel.column}>
        <section className={panel.panel}>
          <div className={panel.form}>
            {can ? (
              <Start />
            ) : (
              <Notice kind="info">
                {asEnglish(
                  inEnglish(
                    'Only an Owner or Administrator can connect Halvo Time. Ask one of them to open this page.',
                  ),
                )}
              </Notice>
            )}
            <p>
              <Link to="/app/integrations" className={text.link}>
                {inEnglish('Back to Apps and API')}
              </Link>
            </p>
          </div>
        </section>
      </div>
    </>
  );
}

function Start() {
  const isInApp = varnoDesktop !== null || isNativeApp();
  const starting = useMutation({
    mutationFn: startTimeSuite,
    // Inside a frame nothing happens here; the answer stays in starting.data, and the link further
    // down is drawn from it.
    onSuccess: ({ url }) => {
      // Whoever comes back from there would only be sent there again.
      if (!isFramed()) location.replace(url);
    },
  });
  const begin = useEffectEvent(() => starting.mutate());
  // No press is needed in a browser. The effect event keeps the mutation object out of the
  // dependencies, so a render caused by the request's own progress does not send another.
  useEffect(() => {
    if (!isInApp) begin();
  }, [isInApp]);
  if (isInApp) {
    return (
      <Notice kind="info">
        {asEnglish(
          inEnglish(
            'Connect Halvo Time from Halvo Varno in a web browser: Settings, Apps and API, Halvo Time.',
          ),
        )}
      </Notice>
    );
  }
  // Trying again clears the error as the new request begins, so the page falls through to the
  // waiting text until an answer comes.
  if (starting.error) {
    return (
      <>
        <ErrorNotice error={starting.error} />
        <div>
          <Button onClick={() => starting.mutate()}>{inEnglish('Try again')}</Button>
        </div>
      </>
    );
  }
  // Halvo Time shows in no frame, and browsers open another window only for a press.
  if (isFramed() && starting.data) {
    return (
      <div>
        <a href={starting.data.url} target="_blank" rel="noopener" className={buttonLook()}>
          {inEnglish('Open Halvo Time')}
        </a>
      </div>
    );
  }
  // Stands while the request runs, and outside a frame also after it succeeds, until the browser
  // has left the page.
  return <p role="status">{asEnglish(inEnglish('Taking you to Halvo Time to allow the connection…'))}</p>;
}
