/** `Europe/London`: the device's own, by whose clocks days begin and end. Empty where the browser does not tell. */
export function ownTimeZone(): string {
  try {
    // oxlint-disable-next-line no-restricted-properties -- nothing is put into words
    return new Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    return '';
  }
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
