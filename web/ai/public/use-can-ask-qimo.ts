import { useCan } from '#web/foundation/me.tsx';
import { useQimoStatus } from '#web/foundation/queries.ts';

/** Whether the person's pages offer to have tickets handled by Halvo Qimo. */
export function useCanAskQimo(): boolean {
  const works = useCan()('ticket.work');
  return useQimoStatus().data?.enabled === true && works;
}
