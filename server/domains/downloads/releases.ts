import type { DesktopFile, DesktopRelease } from '#shared/records/desktop-releases.ts';

const SYSTEMS: Readonly<Record<string, DesktopFile['system']>> = {
  dmg: 'mac',
  exe: 'windows',
  AppImage: 'linux',
  deb: 'linux',
};

/** Names are such as "Halvo Varno-1.4.0-arm64.dmg". Feeds of updates and what belongs to them are no downloads. */
export function releaseIn(names: readonly string[]): DesktopRelease {
  const files = names.toSorted().flatMap((name) => {
    const kind = /\.(\w+)$/.exec(name)?.[1] ?? '';
    const system = SYSTEMS[kind];
    const version = /(\d+)\.(\d+)\.(\d+)/.exec(name)?.slice(1).map(Number);
    if (!system || !version) return [];
    const url = `/api/desktop/files/${encodeURIComponent(name)}`;
    return [{ version, file: { system, arch: archIn(name, system), kind, url } }];
  });
  const newest = files.map(({ version }) => version).reduce(later, []);
  const current = files.filter(({ version }) => version.join() === newest.join());
  if (current.length === 0) return { available: false, files: [] };
  return { available: true, version: newest.join('.'), files: current.map(({ file }) => file) };
}

/** Packages for the usual processors do not name them; one for Windows is for all. */
function archIn(name: string, system: DesktopFile['system']): DesktopFile['arch'] {
  if (/arm64|aarch64/i.test(name)) return 'arm64';
  const isForAll = /universal/i.test(name) || (system === 'windows' && !/x64|x86_64|amd64/i.test(name));
  return isForAll ? 'any' : 'x64';
}

function later(one: readonly number[], other: readonly number[]): number[] {
  const at = other.findIndex((part, place) => part !== (one[place] ?? -1));
  return [...(at !== -1 && (other[at] ?? 0) > (one[at] ?? -1) ? other : one)];
}
