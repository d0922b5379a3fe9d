import { execFileSync } from 'node:child_process';

/** Debian's browser, or the one that CHROMIUM names. */
export function chromiumPath(): string {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  return execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim();
}
