import type { FrameParts } from '#web/foundation/feature.ts';
import { afterStart } from '#web/foundation/first-moments.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const parts: FrameParts = {
  // Whoever presses its keys types on at once, so it is there by then.
  JumpDialog: afterStart(
    onDemand(async () => (await import('./jump/jump-dialog.tsx')).JumpDialog),
    ({ open }) => open > 0,
  ),
  ProfileSheet: afterStart(
    onDemand(async () => (await import('./profile/profile-sheet.tsx')).ProfileSheet),
    ({ open }) => open,
  ),
  UnsentTasks: afterStart(onDemand(async () => (await import('./my-tasks/unsent-tasks.tsx')).UnsentTasks)),
};
