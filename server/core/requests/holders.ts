import { localSite } from '../local-sites.ts';
import { onLoopback, settings } from '../settings.ts';

/** The origins whose pages may hold the app in a frame. The CRM's stand-in is one of them where there is one. */
export const holdersOfApp = (): readonly string[] =>
  onLoopback() ? [...settings.embedAncestors, localSite('crm')] : settings.embedAncestors;
