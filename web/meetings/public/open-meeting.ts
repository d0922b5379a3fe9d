import { appQueryCache } from '#web/foundation/query-cache.ts';
import { meetingsListQuery } from '../queries.ts';

/** Opens a meeting of the person with its summary. Whether it is still there. */
export async function openMeetingById(meetingId: string): Promise<boolean> {
  try {
    const rows = await appQueryCache.fetchQuery(meetingsListQuery);
    const row = rows.find(({ meeting }) => meeting.id === meetingId);
    if (!row) return false;
    const { recorderController } = await import('../recorder/controller.ts');
    await recorderController.openMeeting(row);
    return true;
  } catch {
    return false;
  }
}
