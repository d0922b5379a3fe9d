/** What somebody typed into a problem report that is not sent yet. It lasts as long as the tab or the app is open. */
import { REPORT_TOPICS, type ReportTopic } from '#shared/vocabulary/bug-reports.ts';

export type ReportDraft = { text: string; topic: ReportTopic };

const EMPTY: ReportDraft = { text: '', topic: 'other' };

/** People may share a device: nobody sees another one's. */
const keyOf = (userId: string) => `varno.report.${userId}`;

export function keptDraft(userId: string): ReportDraft {
  try {
    const { text, topic } = JSON.parse(sessionStorage.getItem(keyOf(userId)) ?? '{}') as Partial<ReportDraft>;
    return typeof text === 'string' && topic && REPORT_TOPICS.includes(topic) ? { text, topic } : EMPTY;
  } catch {
    return EMPTY;
  }
}

export function keepDraft(userId: string, draft: ReportDraft): void {
  try {
    sessionStorage.setItem(keyOf(userId), JSON.stringify(draft));
  } catch {
    // A browser that keeps nothing still sends what is typed now.
  }
}

export const forgetDraft = (userId: string): void => keepDraft(userId, EMPTY);
