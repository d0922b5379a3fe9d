import { appQueryCache } from '#web/foundation/query-cache.ts';
import { meetingLiveQuery, readMeetings } from '../queries.ts';

/** Opens a meeting of the person with its summary. Whether it is still there. */
export async function openMeetingById(meetingId: string): Promise<boolean> {
  try {
    const rows = await readMeetings();
    const row =
      rows.find(({ meeting }) => meeting.id === meetingId) ??
      // The list ends with the latest ones.
      (await appQueryCache.fetchQuery(meetingLiveQuery(meetingId)));
    const { recorderController } = await import('../recorder/controller.ts');
    await recorderController.openMeeting(row);
    return true;
  } catch {
    return false;
  }
}
