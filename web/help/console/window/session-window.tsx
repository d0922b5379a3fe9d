/*
 * Chooses what fills the window from the state of the visit: placeholder rows while it loads, an
 * error with a way to retry, the live session, or the ended card. The log is held here, above both
 * views, so it carries over when the visit ends.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { WindowLayer } from '#web/foundation/ui/window-layer.tsx';
import { translate } from '#web/foundation/words.ts';
import { useRepVisit } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import { LiveSession } from './live-session.tsx';
import { SessionEndedCard } from './session-ended-card.tsx';
import { useVisitLog } from './visit-log.ts';
import style from './window.module.css';

type SessionWindowProps = {
  scope: VisitScope;
  /** The visit goes on, and this tab knows the way back. */
  onLeave: () => void;
  /** This tab forgets the visit. */
  onEnd: () => void;
};

/** An organization as its visitor sees it, in all of the window. */
export function SessionWindow({ scope, onLeave, onEnd }: SessionWindowProps) {
  useDocumentTitle(translate('Support'));
  // The error card needs both an error and no visit. If a later read fails, the visit already
  // known stays on screen.
  const { data: visit, error, isFetching, refetch } = useRepVisit(scope);
  const log = useVisitLog(scope);
  // Held here because the layer's onLeave needs it: with the toolbox open it closes that first,
  // and only the next one leaves the window.
  const [isToolboxOpen, setToolboxOpen] = useState(false);
  const isLive = visit?.status === 'live';
  const hasEnded = visit?.status === 'ended';
  // The log is read back from tab storage, so after a reload it is not empty and no second opening
  // is added.
  const begin = useEffectEvent(() => {
    if (log.entries.length === 0) log.add('opened', translate('Opened the session'));
  });
  // Looks through the whole log, so an ended visit that is loaded again gets no second entry. An
  // empty log passes the test and gets one.
  const end = useEffectEvent(() => {
    if (log.entries.every(({ kind }) => kind !== 'ended')) log.add('ended', translate('Session ended'));
  });
  // Runs when the status changes, not at each log entry: effect events read the latest log without
  // being listed as dependencies.
  useEffect(() => {
    if (isLive) begin();
    if (hasEnded) end();
  }, [isLive, hasEnded]);
  // The entry is written before onLeave, which may take this window away. A visit that has ended
  // gets no "left" entry.
  function leave() {
    if (isLive) log.add('left', translate('Left the window'));
    onLeave();
  }
  return (
    <WindowLayer
      label={translate('Halvo Support session')}
      className={style.layer}
      onLeave={() => (isToolboxOpen ? setToolboxOpen(false) : leave())}
    >
      {isLive && (
        <LiveSession
          scope={scope}
          visit={visit}
          log={log}
          isToolboxOpen={isToolboxOpen}
          onToolbox={setToolboxOpen}
          onLeave={leave}
        />
      )}
      {hasEnded && <SessionEndedCard scope={scope} visit={visit} log={log.entries} onEnd={onEnd} />}
      {!visit && (
        <div className={style.card}>
          {error ? (
            <>
              <h1 tabIndex={-1}>{inEnglish('Halvo Support')}</h1>
              <ErrorNotice error={error} />
              <div className={style.actions}>
                <Button busy={isFetching} onClick={() => void refetch()}>
                  {translate('Try again')}
                </Button>
                <Button variant="secondary" onClick={onEnd}>
                  {translate('Connect to another vavado')}
                </Button>
              </div>
            </>
          ) : (
            <SkeletonRows rows={3} />
          )}
        </div>
      )}
    </WindowLayer>
  );
}
