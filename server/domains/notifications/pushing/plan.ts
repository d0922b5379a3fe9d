import { fromNow } from '#server/core/clock.ts';
import type { NotificationSettings } from '#shared/records/notifications.ts';

export type Device = {
  id: string;
  userId: string;
  platform: 'desktop' | 'web';
  token: string;
  subscription: string | null;
  /** When the person last did something in the app on it, and on any of their screens. */
  usedAt: string | null;
  atWorkAt: string | null;
};

/** Pages tell twice a minute that somebody is at work in them. */
const AT_WORK_MS = 60_000;
/** In which people may read it where they are. */
export const WAIT_MS = 60_000;

/**
 * To which of a person's devices news go now, and which wait. `hasWaited`: these have, and the person has not read it.
 * Desktop apps show it themselves, and know what their page has told already.
 */
export function planFor(
  { whileActive, popups, popupStyle }: Pick<NotificationSettings, 'whileActive' | 'popups' | 'popupStyle'>,
  devices: readonly Device[],
  hasWaited: boolean,
): Record<'apps' | 'browsers' | 'later', Device[]> {
  const since = fromNow(-AT_WORK_MS);
  const isHere = ({ usedAt }: Device) => (usedAt ?? '') > since;
  const isAtWork = devices.some(({ atWorkAt }) => (atWorkAt ?? '') > since);
  const hasCards = popups && popupStyle === 'own';

  const when = (device: Device): 'browsers' | 'later' | null => {
    // The page in front of them shows a card, unless they want the browser's own notifications.
    if (isHere(device) && hasCards) return hasWaited ? null : 'later';
    if (isHere(device) || !isAtWork || hasWaited) return 'browsers';
    return { now: 'browsers', wait: 'later', never: null }[whileActive] as 'browsers' | 'later' | null;
  };
  const browsers = devices.filter(({ platform }) => platform === 'web');
  return {
    apps: hasWaited ? [] : devices.filter(({ platform }) => platform === 'desktop'),
    browsers: browsers.filter((device) => when(device) === 'browsers'),
    later: browsers.filter((device) => when(device) === 'later'),
  };
}
