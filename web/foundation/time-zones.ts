/** Those that the browser knows; empty where it cannot tell. `here`: the device's own, when it is one of them. */
export function timeZones(): { zones: readonly string[]; here: string } {
  const zones = listZones();
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  return { zones, here: zones.includes(timeZone) ? timeZone : '' };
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
