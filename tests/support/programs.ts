import { spawnSync } from 'node:child_process';
import { test } from './test.ts';

/** Leaves the running test out where the computer lacks a program. */
export function needProgram(
  ...names: ('ffmpeg' | 'soffice' | 'tesseract' | 'WebKitWebDriver' | 'Xvfb')[]
): void {
  const missing = names.filter((name) => spawnSync(name, ['--version']).error);
  test.skip(missing.length > 0, `Not installed here: ${missing.join(', ')}`);
}
