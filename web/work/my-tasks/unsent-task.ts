import { unsentKeys } from '#web/foundation/device/unsent.ts';

/** Where the device keeps a task that somebody has begun to write. */
export const NEW_TASK = 'new-task';

export const isTaskBegun = (membershipId: string | undefined): boolean =>
  membershipId !== undefined && unsentKeys(`${NEW_TASK}.${membershipId}`).length > 0;
