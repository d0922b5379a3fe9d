/** What somebody typed into a problem report that is not sent yet. It lasts as long as the tab or the app is open. */

import { REPORT_TOPICS, type ReportTopic } from '#shared/vocabulary/bug-reports.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';

/** `clientKey`: the same report has the same one, also when the page was loaded anew. */
export type ReportDraft = { text: string; topic: ReportTopic; clientKey: string };

const begin = (): ReportDraft => ({ text: '', topic: 'other', clientKey: newClientKey() });

/** People may share a device: nobody sees another one's. */
const keyOf = (userId: string) => `varno.report.${userId}`;

export function keptDraft(userId: string): ReportDraft {
  const { text, topic, clientKey } = keptRecord<ReportDraft>(readFromTab(keyOf(userId)));
  if (typeof text !== 'string' || !topic || !REPORT_TOPICS.includes(topic)) return begin();
  return { text, topic, clientKey: clientKey ?? newClientKey() };
}

export const keepDraft = (userId: string, draft: ReportDraft): void =>
  keepInTab(keyOf(userId), JSON.stringify(draft));

export const forgetDraft = (userId: string): void => keepDraft(userId, begin());
