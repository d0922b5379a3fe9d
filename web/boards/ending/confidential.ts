import { hasConfidentialReports } from '#shared/boards/reports.ts';
import type { BoardReader } from '../store/state.ts';

/** Whether the board has numbers that are not for everyone. */
export function isConfidential(store: BoardReader): boolean {
  const { items, board } = store.getState();
  return hasConfidentialReports(items.values(), board?.reportsVisibility ?? 'members');
}
