/*
 * Shows a visit that this tab still remembers, with a way back into it and a way to forget it.
 * Only the scope is needed to draw the card; name, end time and status follow from the visit
 * query, and both decisions are left to the parent's callbacks.
 */
import { evenTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import visits from '../../visits/visits.module.css';
import { useRepVisit } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';

type OpenSessionCardProps = { scope: VisitScope; onReturn: () => void; onForget: () => void };

/** The way back to a visit whose window was left. */
export function OpenSessionCard({ scope, onReturn, onForget }: OpenSessionCardProps) {
  const { data: visit } = useRepVisit(scope);
  // Until the visit has loaded, or if loading fails, this is false, so the card speaks of an open
  // session and shows the generic line below.
  const hasEnded = visit?.status === 'ended';
  return (
    <section className={classes(panel.panel, visits.connected)} aria-label={translate('Open session')}>
      {!hasEnded && <i className={visits.live} />}
      <div>
        <b>{hasEnded ? translate('Session ended') : translate('A session is still open')}</b>
        <small>
          {visit
            ? `${visit.organizationName} · ${translate('ends {time}', { time: evenTimeText(visit.expiresAt) })}`
            : translate('Open session')}
        </small>
      </div>
      <Button variant="secondary" onClick={onReturn}>
        {translate('Return to session')}
      </Button>
      <Button variant="ghost" onClick={onForget}>
        {translate('Forget it')}
      </Button>
    </section>
  );
}
