/** The organization's boards, for features in which one can be chosen. */
import { useIsGuest } from '#web/foundation/me.tsx';
import { useVavadoSettings } from '#web/foundation/queries.ts';

export { openBoardForCall, useBoards } from '../queries.ts';

/** Whether the person has any: guests have none, and an organization can switch them off. */
export function useBoardsEnabled(): boolean {
  const isGuest = useIsGuest();
  const { data: settings } = useVavadoSettings();
  return !isGuest && settings?.lumra !== false;
}
