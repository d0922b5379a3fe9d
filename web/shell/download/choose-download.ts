/** Which of the desktop app's downloads fits the visitor's computer. */
import type { DesktopFile } from '#shared/records/desktop-releases.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * A null system fits no file, while a null arch only means that pickDesktopDownload falls back to
 * a default.
 */
export type Computer = { system: DesktopFile['system'] | null; arch: 'arm64' | 'x64' | null };

export const desktopSystemNames = { mac: 'Mac', windows: 'Windows', linux: 'Linux' } as const;

type Hints = { getHighEntropyValues?: (hints: string[]) => Promise<{ architecture?: string }> };

/** Phones and tablets, of which some present themselves as a Mac. */
export const isPhone = ({ userAgent, maxTouchPoints } = navigator): boolean =>
  /iPhone|iPad|Android/.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);

export async function detectComputer(): Promise<Computer> {
  const { userAgent } = navigator;
  // Has to come before the tests below: Android's user agent also contains Linux and an iPhone's
  // contains Mac OS X, so both would pass for desktops.
  if (isPhone()) return { system: null, arch: null };
  const system = /Macintosh|Mac OS X/.test(userAgent)
    ? 'mac'
    : userAgent.includes('Windows')
      ? 'windows'
      : /Linux|X11/.test(userAgent)
        ? 'linux'
        : null;
  const { userAgentData } = navigator as Navigator & { userAgentData?: Hints };
  // Not every browser has userAgentData, and the request can be refused; in both cases the
  // architecture stays unknown and the system is still reported.
  const told = await userAgentData?.getHighEntropyValues?.(['architecture']).catch(() => undefined);
  // Only 'arm' and 'x86' have an entry; another value finds none and ends up as null.
  const arch = { arm: 'arm64', x86: 'x64' }[told?.architecture ?? ''] as Computer['arch'] | undefined;
  return { system, arch: arch ?? null };
}

export function pickDesktopDownload(
  files: readonly DesktopFile[],
  { system, arch }: Computer,
): DesktopFile | undefined {
  // A .deb is never picked, so a Linux computer for which there is nothing else gets undefined.
  const fitting = files.filter((file) => file.system === system && file.kind !== 'deb');
  // An unknown Mac counts as arm64, other computers as x64. The exact architecture wins, then a
  // file for any, then the first that fits the system: Linux on arm64 with just an x64 AppImage on
  // offer gets that one.
  const wanted = arch ?? (system === 'mac' ? 'arm64' : 'x64');
  return (
    fitting.find((file) => file.arch === wanted) ?? fitting.find((file) => file.arch === 'any') ?? fitting[0]
  );
}

export function desktopFileLabel({ system, arch, kind }: DesktopFile): string {
  if (system === 'mac') {
    return arch === 'arm64'
      ? translate('Mac with Apple silicon (M1 and later)')
      : translate('Mac with an Intel processor');
  }
  if (system === 'windows') return translate('Windows 10 and 11');
  // Anything but arm64 is labeled x64.
  const processor = { arch: arch === 'arm64' ? 'Arm' : 'x64' };
  return kind === 'deb'
    ? translate('Linux {arch}, .deb (Ubuntu, Debian)', processor)
    : translate('Linux {arch}, AppImage', processor);
}
