/** The pages of all features. Each is found by its files. */
import type { FeaturePages } from '#web/foundation/feature.ts';

const routes = import.meta.glob<FeaturePages>(['../*/routes.tsx', '!../shell/**'], {
  eager: true,
  import: 'routes',
});

export const pages = Object.values(routes).flatMap(({ pages = [] }) => pages);

export const standalonePages = Object.values(routes).flatMap(({ standalone = [] }) => standalone);
