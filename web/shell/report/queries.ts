/*
 * Sends a problem report and, in a second request under the id of that report, its picture.
 */
import type { SentBugReport } from '#shared/records/bug-reports.ts';
import type { BugReport } from '#shared/rules/bug-reports.ts';
import { apiRequest } from '#web/foundation/api.ts';

export const sendReport = (report: BugReport) => apiRequest<SentBugReport>('POST', '/bug-reports', report);

export async function uploadReportScreenshot(reportId: string, picture: Blob): Promise<void> {
  const { ok, status } = await fetch(`/api/v1/bug-reports/${reportId}/screenshot`, {
    method: 'PUT',
    credentials: 'same-origin',
    headers: { 'X-Ketto-Request': '1', 'Content-Type': picture.type || 'image/jpeg' },
    body: picture,
  });
  // `fetch` also resolves for a refusal such as 413; without this the picture would count as
  // uploaded.
  if (!ok) throw new Error(String(status));
}
