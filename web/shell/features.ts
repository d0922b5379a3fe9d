/** Everything that features give to the shell. Each is found by its files. */
import { createElement } from 'react';
import type { FeaturePages, FrameParts } from '#web/foundation/feature.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { ReportProblemSheet } from './report/report-problem-sheet.tsx';

const routes = import.meta.glob<FeaturePages>(['../*/routes.tsx', '!../shell/**'], {
  eager: true,
  import: 'routes',
});
const frames = import.meta.glob<FrameParts>('../*/frame.tsx', { eager: true, import: 'parts' });

export const pages = Object.values(routes).flatMap(({ pages = [] }) => pages);

export const standalonePages = Object.values(routes).flatMap(({ standalone = [] }) => standalone);

const PhoneCompanions = onDemand(async () => (await import('./phone/companions.tsx')).PhoneCompanions);

const own: FrameParts = {
  ReportProblemSheet,
  UpdatePrompt: () => (nativeHost ? createElement(PhoneCompanions) : null),
};

export const parts: FrameParts = Object.assign(own, ...Object.values(frames));
