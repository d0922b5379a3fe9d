import { originsAmong, type PageSources } from '#shared/page-policy.ts';
import { settings } from '../settings.ts';

/** From where pages load something besides this server: the GIF service, where the settings name one. */
export const pageSources = (): PageSources => ({
  connect: originsAmong([settings.gifs.api]),
  pictures: originsAmong(settings.gifs.hosts),
});
