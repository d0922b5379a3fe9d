/*
 * Draws a recorded visit as a card that unfolds to its events and the items shown in it. Whether
 * the visit is still live is worked out once per render and decides both the badge and whether
 * showing can be stopped, so the two can't disagree. The texts are put together from the record
 * and the shared labels.
 */
import { ChevronDown } from 'lucide-react';
import type { RecordedVisit } from '#shared/records/support-visits.ts';
import { supportModeLabels } from '#shared/vocabulary/support-visits.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { useStopShowing } from './use-visit-action.ts';
import { endBadge, shownKindLabels, visitEventText } from './visit-words.ts';
import style from './visits.module.css';

/**
 * Both conditions are needed: a visit that nobody ended has `endedAt` null for good, yet is over
 * once its time is up. With an end one minute ago this is false, and at the very moment of the end
 * too. It isn't a timer: a card changes only when it is drawn again.
 */
export const isLiveVisit = ({ endedAt, expiresAt }: Pick<RecordedVisit, 'endedAt' | 'expiresAt'>): boolean =>
  endedAt === null && onThisClock(Date.parse(expiresAt)) > Date.now();

/** One visit, with all that happened in it folded away. */
export function SupportVisitCard({ visit }: { visit: RecordedVisit }) {
  const { repFirstName, mode, openedAt, events } = visit;
  const isLive = isLiveVisit(visit);
  return (
    <details className={style.visit}>
      <summary>
        <Avatar name={repFirstName} size={36} />
        <div>
          <span>
            <b>{`${repFirstName} · ${translate(supportModeLabels[mode])}`}</b>
            <small>
              <time dateTime={openedAt}>{formatDateTime(openedAt)}</time>
            </small>
          </span>
          <Badge tone={isLive ? 'good' : undefined}>{isLive ? translate('Live now') : endBadge(visit)}</Badge>
        </div>
        <ChevronDown />
      </summary>
      <div className={style.happened}>
        <h3>{translate('What happened')}</h3>
        {events.length === 0 && <p>{translate('Nothing recorded.')}</p>}
        <ul>
          {events.map((event) => (
            <li key={event.id}>
              {withDots([visitEventText(event), event.byName, formatDateTime(event.at)])}
            </li>
          ))}
        </ul>
        <h3>{translate('Shown to Halvo Support')}</h3>
        <ShownItems visit={visit} isLive={isLive} />
      </div>
    </details>
  );
}

/**
 * Items that are no longer shown stay in the list as part of the record, with the date they were
 * stopped and no button.
 */
function ShownItems({ visit: { id: visitId, shown }, isLive }: { visit: RecordedVisit; isLive: boolean }) {
  // One mutation serves all rows. Its `variables` hold the id sent last, so only the pressed
  // button looks busy.
  const stopping = useStopShowing(visitId);
  if (shown.length === 0) return <p>{translate('Nothing shown.')}</p>;
  return (
    <ul>
      {shown.map((one) => (
        <li key={one.id}>
          {shownText(one)}
          {isLive && one.unshownAt === null && (
            <Button
              variant="ghost"
              size="sm"
              busy={stopping.isPending && stopping.variables === one.id}
              onClick={() => stopping.mutate(one.id)}
            >
              {translate('Stop showing')}
            </Button>
          )}
        </li>
      ))}
    </ul>
  );
}

/**
 * With and without a name are two whole sentences, so that a translation can order the words
 * freely. Shown by Ana and since stopped, an item reads "{item} shown {date} by Ana · stopped
 * {date}".
 */
function shownText({ kind, shownAt, unshownAt, byName }: RecordedVisit['shown'][number]): string {
  const words = { item: translate(shownKindLabels[kind].first), date: formatDateTime(shownAt) };
  const text = byName
    ? translate('{item} shown {date} by {name}', { ...words, name: byName })
    : translate('{item} shown {date}', words);
  return unshownAt ? `${text} · ${translate('stopped {date}', { date: formatDateTime(unshownAt) })}` : text;
}
