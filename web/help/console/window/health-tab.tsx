/*
 * Shows three counts about the organization as buttons, each of which jumps to the tab with the
 * details. The numbers come from two queries, the overview and the mailbox list, and a tile shows
 * a dash as long as its own query has no data, so one failing query leaves the other's tiles
 * filled.
 */
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useVisitMailboxes, useVisitOverview } from '../queries.ts';
import type { VisitScope } from '../visit-scope.ts';
import type { VisitTab } from './visit-tabs.tsx';
import style from './window.module.css';

export function HealthTab({ scope, onJump }: { scope: VisitScope; onJump: (tab: VisitTab) => void }) {
  const overview = useVisitOverview(scope);
  const mailboxes = useVisitMailboxes(scope);
  const people = overview.data?.people;
  // An archived mailbox does not count, even with an error: three with errors, one of them
  // archived, give 2. Without data this stays undefined, which the tile must tell apart from 0.
  const failing = mailboxes.data?.data.filter(({ lastError, archived }) => lastError !== null && !archived);
  return (
    <div className={style.health}>
      <HealthTile
        label={translate('Tickets needing a reply')}
        value={overview.data?.tickets.needsReply}
        onClick={() => onJump('tickets')}
      />
      <HealthTile
        label={translate('Mailboxes with errors')}
        value={failing?.length}
        isBad={(failing?.length ?? 0) > 0}
        onClick={() => onJump('mailboxes')}
      />
      <HealthTile
        label={translate('People in the vavado')}
        value={people && people.owners + people.admins + people.members + people.guests}
        onClick={() => onJump('people')}
      />
      <ErrorNotice error={overview.error ?? mailboxes.error} />
    </div>
  );
}

type HealthTileProps = { label: string; value: number | undefined; isBad?: boolean; onClick: () => void };

/**
 * The test is for undefined, not for a falsy value, so a real zero is shown as a number.
 */
const HealthTile = ({ label, value, isBad = false, onClick }: HealthTileProps) => (
  <button type="button" className={classes(isBad && style.bad)} onClick={onClick}>
    <b>{value === undefined ? '-' : formatNumber(value)}</b>
    {label}
  </button>
);
