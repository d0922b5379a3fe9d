/**
 * Stand-ins whose pages browsers have to take for other websites. On a server for this computer alone they answer under names of
 * their own, such as `crm.localhost`, which lead to this very server.
 */
import { settings } from './settings.ts';

export function localSite(name: string): string {
  const own = new URL(settings.url || `http://localhost:${settings.port}`);
  return `${own.protocol}//${name}.localhost${own.port && `:${own.port}`}`;
}
