/*
 * Runs pickDesktopDownload over a table of computers, offered files and the expected pick. Each
 * file is written as a short string that also serves as its URL, so a row can name the expected
 * file in the same words.
 */
import { expect, test } from 'vitest';
import type { DesktopFile } from '#shared/records/desktop-releases.ts';
import { type Computer, pickDesktopDownload } from './choose-download.ts';

const file = (name: string): DesktopFile => {
  // 'linux x64 deb' becomes system linux, arch x64 and kind deb.
  const [system, arch, kind = ''] = name.split(' ') as [DesktopFile['system'], DesktopFile['arch'], string?];
  return { system, arch, kind, url: name };
};

// An undefined pick means that nothing is offered, as for a lone .deb or an unknown system.
test.each<[Computer['system'], Computer['arch'], string[], string | undefined]>([
  ['mac', null, ['mac x64 dmg', 'mac arm64 dmg'], 'mac arm64 dmg'],
  ['mac', 'x64', ['mac x64 dmg', 'mac arm64 dmg'], 'mac x64 dmg'],
  ['linux', null, ['linux x64 deb', 'linux x64 AppImage'], 'linux x64 AppImage'],
  ['linux', 'arm64', ['linux x64 deb', 'linux x64 AppImage'], 'linux x64 AppImage'],
  ['linux', null, ['linux x64 deb'], undefined],
  ['windows', 'arm64', ['windows any exe'], 'windows any exe'],
  [null, null, ['windows any exe'], undefined],
])('%s with %s gets of %j: %s', (system, arch, names, picked) => {
  expect(pickDesktopDownload(names.map(file), { system, arch })?.url).toBe(picked);
});
