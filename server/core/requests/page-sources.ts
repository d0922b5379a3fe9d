import { originsAmong, type PageSources } from '#shared/page-policy.ts';
import { settings } from '../settings.ts';

/**
 * From where pages load something besides this server: the GIF service and LiveKit, where the settings name them. The
 * preview of the website's chat comes from this server's public address, which is not the one of the desktop app's pages.
 */
export const pageSources = (): PageSources => ({
  connect: originsAmong([settings.gifs.api, ...mediaServers(settings.liveKit.url)]),
  pictures: originsAmong(settings.gifs.hosts),
  frames: originsAmong([settings.url]),
});

/** LiveKit's own service sends pages on to a server near them, such as `name.region.production.livekit.cloud`. */
const CLOUD = /^(\w+):\/\/[^/]+(\.livekit\.(?:cloud|run))$/;

/** Pages of a call also ask over HTTP which servers there are, and why one turned them away. */
export function mediaServers(url: string): string[] {
  const near = CLOUD.test(url) ? [url.replace(CLOUD, '$1://*$2')] : [];
  return [url, ...near].flatMap((one) => [one.replace(/^http/, 'ws'), one.replace(/^ws/, 'http')]);
}
