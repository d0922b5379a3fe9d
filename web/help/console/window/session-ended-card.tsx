/*
 * Sums up a visit that is over: who ended it, from when to when it ran, and how much was viewed,
 * fixed and shown. Views and fixes are counted from this tab's own log, shown items from the visit
 * record. On request it opens the toolbox again for reading, with a copy of the visit that allows
 * no fix.
 */
import { useEffect, useRef, useState } from 'react';
import type { RepVisit, VisitEnd } from '#shared/records/support-visits.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { evenTimeText } from '#web/foundation/format.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import type { VisitScope } from '../visit-scope.ts';
import { Toolbox } from './toolbox.tsx';
import { useVisitFixes } from './use-visit-fixes.ts';
import type { VisitLogEntry } from './visit-log.ts';
import style from './window.module.css';

const visitEndReasons: Record<VisitEnd, Word> = {
  customer: wordKey('The vavado ended it.'),
  rep: wordKey('You ended it.'),
  expired: wordKey('It ran out of time.'),
};

type SessionEndedCardProps = {
  scope: VisitScope;
  visit: RepVisit;
  log: readonly VisitLogEntry[];
  onEnd: () => void;
};

export function SessionEndedCard({ scope, visit, log, onEnd }: SessionEndedCardProps) {
  const { organizationName, openedAt, endedAt, expiresAt, endedBy, shown } = visit;
  const title = useRef<HTMLHeadingElement>(null);
  // This card takes the place of the live view, so an element that had the focus there is gone.
  // The heading takes it once, on mounting.
  useEffect(() => title.current?.focus({ preventScroll: true }), []);
  const [reviews, setReviews] = useState(false);
  // Entries of the kinds opened, left and ended are in neither total. The log keeps its last 200
  // entries, so in a very long visit the earliest views no longer count.
  const count = (kind: VisitLogEntry['kind']) => log.filter((entry) => entry.kind === kind).length;
  const [views, fixes, items] = [count('viewed'), count('fix'), shown.length];
  // One has words of its own: 1 gives "1 view", while 0 and 2 give "0 views" and "2 views". The
  // texts are also the keys of the list, which works because each names a different thing.
  const summary = [
    views === 1 ? translate('1 view') : translate('{n} views', { n: views }),
    fixes === 1 ? translate('1 fix') : translate('{n} fixes', { n: fixes }),
    items === 1 ? translate('1 item shown') : translate('{n} items shown', { n: items }),
  ];
  return (
    <div className={style.card}>
      <i className={style.ended} />
      <h1 ref={title} tabIndex={-1}>
        {translate('Session ended')}
      </h1>
      {endedBy && <p>{translate(visitEndReasons[endedBy])}</p>}
      <p>
        {translate('{vavado} · {from} to {to}', {
          vavado: organizationName,
          from: evenTimeText(openedAt),
          to: evenTimeText(endedAt ?? expiresAt),
        })}
      </p>
      <ul aria-label={translate('Summary')}>
        {summary.map((words) => (
          <li key={words}>
            <Badge>{translateSaid(words)}</Badge>
          </li>
        ))}
      </ul>
      <div className={style.actions}>
        <Button size="lg" onClick={onEnd}>
          {translate('Connect to another vavado')}
        </Button>
        <Button variant="ghost" size="lg" aria-expanded={reviews} onClick={() => setReviews(!reviews)}>
          {reviews ? translate('Hide the review') : translate('Review the session')}
        </Button>
      </div>
      {reviews && <Review scope={scope} visit={visit} log={log} onClose={() => setReviews(false)} />}
    </div>
  );
}

/**
 * The review has nothing to fix and no pane to jump to, but the hook and the toolbox both require
 * a callback.
 */
const doNothing = () => {};

/** The toolbox as it was, for reading alone. */
function Review({
  scope,
  visit,
  log,
  onClose,
}: Omit<SessionEndedCardProps, 'onEnd'> & { onClose: () => void }) {
  // The toolbox needs a fixes object even here. None can be started from it: the null selection
  // leaves the Fix section with its hint and no button.
  const fixes = useVisitFixes(scope, doNothing);
  return (
    <Toolbox
      scope={scope}
      visit={{ ...visit, can: { fix: false } }}
      selection={null}
      log={log}
      fixes={fixes}
      first="session"
      onJump={doNothing}
      onClose={onClose}
    />
  );
}
