import { LUMRA_HOSTS } from '../build-settings.ts';

/** Whether these pages are served as the board product's own website. */
export const onLumraHost = LUMRA_HOSTS.includes(location.hostname.replace(/^www\./, ''));
