import { fromNow } from '#server/core/clock.ts';
import type { NotificationSettings } from '#shared/records/notifications.ts';
import { POPUP_KINDS } from '#shared/vocabulary/notifications.ts';
import type { Kind } from '../settings.ts';

export type Device = {
  id: string;
  userId: string;
  platform: 'desktop' | 'web' | 'ios' | 'android' | 'ios_voip';
  sessionId: string | null;
  token: string;
  subscription: string | null;
  /** Of an iPhone's address for calls: hides who calls, and is sealed itself. */
  callKey: string | null;
  /** When the person last did something in the app on it, and on any of their screens. */
  usedAt: string | null;
  atWorkAt: string | null;
  /** 1: its pages show the organization that the news are of. Those of another one tell nothing of them. */
  showsOrganization: number | null;
};

/** Pages tell twice a minute that somebody is at work in them. */
const AT_WORK_MS = 60_000;
/** In which people may read it where they are. */
export const WAIT_MS = 60_000;

/** Talk that no card tells of. Whoever is at work may have it before them already. */
const TALK: readonly Kind[] = ['channel_message', 'ticket_discussion'];

/**
 * To which of a person's devices news go now, and which wait. `hasWaited`: these have, and the person has not read it.
 * Desktop apps show it themselves, and know what their page has told already; browsers and phones get it `pushed`.
 */
export function planFor(
  { whileActive, popups, popupStyle }: Pick<NotificationSettings, 'whileActive' | 'popups' | 'popupStyle'>,
  devices: readonly Device[],
  hasWaited: boolean,
  kind: Kind,
): Record<'apps' | 'pushed' | 'later', Device[]> {
  const since = fromNow(-AT_WORK_MS);
  const isHere = ({ usedAt }: Device) => (usedAt ?? '') > since;
  const isAtWork = devices.some(({ atWorkAt }) => (atWorkAt ?? '') > since);
  const hasOwnStyle = popups && popupStyle === 'own';
  const hasCard = hasOwnStyle && POPUP_KINDS.some((popup) => popup === kind);
  const mayBeRead = hasOwnStyle && TALK.includes(kind);

  const when = (device: Device): 'pushed' | 'later' | null => {
    // It rings in every open page, and is over before anybody could look again. Phones ring wherever their person is.
    if (kind === 'call' && device.platform === 'web')
      return isHere(device) || (isAtWork && whileActive !== 'now') ? null : 'pushed';
    if (kind === 'call') return ringsOtherwise(device) ? null : 'pushed';
    if (device.platform === 'ios_voip') return null;
    const isInFront = isHere(device) && device.showsOrganization === 1;
    // The page in front of them shows a card, unless they want the browser's own notifications.
    if (isInFront && hasCard) return hasWaited ? null : 'later';
    if (isInFront && mayBeRead && !hasWaited) return 'later';
    if (isHere(device) || !isAtWork || hasWaited) return 'pushed';
    return { now: 'pushed', wait: 'later', never: null }[whileActive] as 'pushed' | 'later' | null;
  };
  /** An iPhone has an address of its own for calls. */
  const ringsOtherwise = ({ platform, sessionId }: Device) =>
    platform === 'ios' &&
    devices.some((other) => other.platform === 'ios_voip' && other.sessionId === sessionId);
  const others = devices.filter(({ platform }) => platform !== 'desktop');
  return {
    apps: hasWaited ? [] : devices.filter(({ platform }) => platform === 'desktop'),
    pushed: others.filter((device) => when(device) === 'pushed'),
    later: others.filter((device) => when(device) === 'later'),
  };
}
