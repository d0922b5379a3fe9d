/** What an organization may have switched off; both are on while that is not known. */
import type { VavadoSettings } from '#shared/records/settings.ts';

export const hasBoards = (settings: VavadoSettings | undefined): boolean => settings?.lumra !== false;

export const hasRecess = (settings: VavadoSettings | undefined): boolean =>
  !settings || settings.recessGames || settings.recessBreathe;
