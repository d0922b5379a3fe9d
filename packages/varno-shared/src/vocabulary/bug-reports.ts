import { type Word, wordKey } from '../words.ts';

export const REPORT_TOPICS = ['billing', 'design', 'other'] as const;
export type ReportTopic = (typeof REPORT_TOPICS)[number];

export const REPORT_TOPIC_LABELS: Record<ReportTopic, Word> = {
  billing: wordKey('Billing'),
  design: wordKey('UI/UX design'),
  other: wordKey('Other'),
};

export const REPORT_PLATFORMS = ['ios', 'android', 'web'] as const;

export const REPORT_TEXT_MAX = 4000;
/** Pages cut these to fit, so that a report never fails for them. */
export const REPORT_CUTS = { screen: 300, version: 40, device: 120 } as const;
