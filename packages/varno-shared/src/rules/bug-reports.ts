import { z } from 'zod';
import { REPORT_CUTS, REPORT_PLATFORMS, REPORT_TEXT_MAX, REPORT_TOPICS } from '../vocabulary/bug-reports.ts';
import { inEnglish } from '../words.ts';
import { attempt, trimmedText } from './form.ts';

export const bugReportRule = z.object({
  /** May be empty: a marked screenshot can say enough. */
  text: trimmedText(0, REPORT_TEXT_MAX),
  screen: trimmedText(0, REPORT_CUTS.screen).regex(/^\/[^\s]*$/, inEnglish('A path in Halvo Varno.')),
  app: z.object({
    platform: z.enum(REPORT_PLATFORMS),
    version: trimmedText(0, REPORT_CUTS.version),
    device: trimmedText(0, REPORT_CUTS.device),
  }),
  /** It follows as an upload of its own. */
  withScreenshot: z.boolean(),
  ...attempt,
  topic: z.enum(REPORT_TOPICS).optional(),
});
export type BugReport = z.output<typeof bugReportRule>;
