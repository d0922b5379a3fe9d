import { useCan } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useOneTimeCodes } from './codes/queries.ts';

const CodesBar = onDemand(async () => (await import('./codes/one-time-codes-bar.tsx')).OneTimeCodesBar);

export const OneTimeCodesBar = () => (useCan()('ticket.view') ? <CodesOnceThere /> : null);

/** Most of the time there are none, and nothing more is fetched. */
function CodesOnceThere() {
  const hasCodes = Boolean(useOneTimeCodes().data?.codes.length);
  return hasCodes ? <CodesBar /> : null;
}
