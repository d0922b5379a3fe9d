/*
 * Lists what the staff member did, newest first, and below it what they were shown, in the order
 * of the visit record. Both lists come in as props, so the same tab serves the live visit and the
 * review after it.
 */
import type { RepVisit } from '#shared/records/support-visits.ts';
import { evenTimeText } from '#web/foundation/format.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { shownKindLabels } from '../../visits/visit-words.ts';
import type { VisitLogEntry } from './visit-log.ts';
import style from './window.module.css';

/**
 * `at` is in milliseconds and becomes ISO text, so one formatter serves both lists. toReversed
 * makes a new array and leaves the shared log oldest first, the order in which entries are added.
 */
export function SessionTab({ log, shown }: { log: readonly VisitLogEntry[]; shown: RepVisit['shown'] }) {
  return (
    <>
      <h3>{translate('What you did')}</h3>
      {log.length === 0 && <p>{translate('Nothing yet.')}</p>}
      <ol aria-label={translate('Session timeline')} className={style.timeline}>
        {log.toReversed().map(({ at, words }) => (
          <li key={`${at} ${words}`}>
            <time>{evenTimeText(new Date(at).toISOString())}</time>
            {translateSaid(words)}
          </li>
        ))}
      </ol>
      <h3>{translate('Shown to you')}</h3>
      {shown.length === 0 && (
        <p>
          {translate('Nothing shown yet. The vavado can show you one message, email or file from its menu.')}
        </p>
      )}
      <ul className={style.timeline}>
        {shown.map(({ id, kind, shownAt }) => (
          <li key={id}>
            <time dateTime={shownAt}>{evenTimeText(shownAt)}</time>
            {translate(shownKindLabels[kind].first)}
          </li>
        ))}
      </ul>
    </>
  );
}
