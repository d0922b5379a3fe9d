import { useSyncExternalStore } from 'react';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { whenLookedAt } from './looking.ts';
import { mayStartAfresh } from './new-version.ts';

/** `Europe/London`: the device's own, by whose clocks days begin and end. Empty where the browser does not tell. */
export function ownTimeZone(): string {
  try {
    // oxlint-disable-next-line no-restricted-properties -- nothing is put into words
    return new Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    return '';
  }
}

let inUse = '';
/** By whose clocks the page was drawn. */
export const timeZoneInUse = (): string => inUse;

/** For the top of the page, whose screens are made anew (`key`) when somebody opens their laptop under other clocks. */
export const useTimeZone = (): string =>
  useSyncExternalStore(whenItChanges, () => {
    inUse ||= ownTimeZone();
    return inUse;
  });

/** No browser tells it. Whoever writes, presents or has a dialog open on a train finishes that first. */
function whenItChanges(tell: () => void): () => void {
  const look = () => {
    const here = ownTimeZone();
    if (here === inUse || !mayStartAfresh()) return;
    inUse = here;
    tell();
  };
  const stop = whenLookedAt(look);
  const timer = setInterval(look, MINUTE_MS / 2);
  return () => {
    stop();
    clearInterval(timer);
  };
}

/** Those that the browser knows; empty where it cannot tell. `here`: the device's own, when it is one of them. */
export function timeZones(): { zones: readonly string[]; here: string } {
  const zones = listZones();
  const here = ownTimeZone();
  return { zones, here: zones.includes(here) ? here : '' };
}

/** For a list in which somebody's zone is chosen: it is among them, whatever the browser knows. */
export function timeZonesWith(chosen: string): readonly string[] {
  const zones = listZones();
  return zones.includes(chosen) ? zones : [chosen, ...zones];
}

function listZones(): readonly string[] {
  try {
    return Intl.supportedValuesOf('timeZone');
  } catch {
    return [];
  }
}
