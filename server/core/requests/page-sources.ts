import { originsAmong, type PageSources } from '#shared/page-policy.ts';
import { settings } from '../settings.ts';

/**
 * From where pages load something besides this server: the GIF service and LiveKit, where the settings name them. The
 * preview of the website's chat comes from this server's public address, which is not the one of the desktop app's pages.
 */
export const pageSources = (): PageSources => ({
  // Pages of a call also ask LiveKit why it turned them away.
  connect: originsAmong([
    settings.gifs.api,
    settings.liveKit.url.replace(/^http/, 'ws'),
    settings.liveKit.url.replace(/^ws/, 'http'),
  ]),
  pictures: originsAmong(settings.gifs.hosts),
  frames: originsAmong([settings.url]),
});
