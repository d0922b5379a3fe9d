import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { localSite } from '#server/core/local-sites.ts';
import { makeKey } from '#server/outside/halvo-crm/answering.ts';
import { DEMO_CRM } from '#server/outside/halvo-crm/demo.ts';
import { keepLink } from './link-routes.ts';

/** The heating company works with the stand-in of the CRM. The café has not connected it yet. */
export function connectDemo(): void {
  const key = makeKey(DEMO_CRM, 'http://localhost');
  keepLink(demoTeam(MARLOW_FINCH), { url: localSite('crm'), key }, { id: DEMO_CRM, name: MARLOW_FINCH });
}
