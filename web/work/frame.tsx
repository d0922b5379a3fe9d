import { afterStart } from '#web/foundation/first-moments.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';

/** Whoever presses its keys types on at once, so it is there by then. */
export const JumpDialog = afterStart(
  onDemand(async () => (await import('./jump/jump-dialog.tsx')).JumpDialog),
  ({ open }) => open > 0,
);
export const ProfileSheet = afterStart(
  onDemand(async () => (await import('./profile/profile-sheet.tsx')).ProfileSheet),
  ({ open }) => open,
);
export const UnsentTasks = afterStart(
  onDemand(async () => (await import('./my-tasks/unsent-tasks.tsx')).UnsentTasks),
);
