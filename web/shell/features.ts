/** Everything that features give to the shell: one line for each. */
import { adminPages } from '#web/admin/routes.tsx';
import type { FrameParts, PageRoute, StandalonePage } from '#web/foundation/feature.ts';
import { ReportProblemSheet } from './report/report-problem-sheet.tsx';

export const pages: readonly PageRoute[] = [...adminPages];

export const standalonePages: readonly StandalonePage[] = [];

export const parts: FrameParts = { ReportProblemSheet };
