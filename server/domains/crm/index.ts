import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { noLink } from './public/no-link.ts';

export const domain: Domain = {
  name: 'crm',
  routes: [route('GET', '/crm-link', {}, () => noLink)],
};
