/** Everything that features give to the shell. Each is found by its files. */
import type { FeaturePages, FrameParts } from '#web/foundation/feature.ts';
import { ReportProblemSheet } from './report/report-problem-sheet.tsx';

const routes = import.meta.glob<FeaturePages>(['../*/routes.tsx', '!../shell/**'], {
  eager: true,
  import: 'routes',
});
const frames = import.meta.glob<FrameParts>('../*/frame.tsx', { eager: true, import: 'parts' });

export const pages = Object.values(routes).flatMap(({ pages = [] }) => pages);

export const standalonePages = Object.values(routes).flatMap(({ standalone = [] }) => standalone);

export const parts: FrameParts = Object.assign({ ReportProblemSheet }, ...Object.values(frames));
