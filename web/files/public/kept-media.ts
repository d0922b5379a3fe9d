/** What the phone app keeps of played videos and sounds, so that they play again without the network. */
import type { FileKind } from '#shared/vocabulary/files.ts';

/** In the app's cache folder. */
export const keptMediaFolder = 'kept-media';
export const keptMediaMaxFileBytes = 300 * 1024 * 1024;
export const keptMediaCapBytes = 1024 * 1024 * 1024;
/** A link of the server is not used in its last minutes: a player may ask for more with it later. */
export const keptLinkMarginMs = 10 * 60_000;
export const keptMediaKinds: readonly FileKind[] = ['mp4', 'mov', 'mp3', 'm4a', 'ogg'];

/** The ending of the kept file; nothing for kinds that are not kept. */
export function keptExtension(kind: FileKind, converted: boolean): string | undefined {
  if (converted) return 'mp4';
  return keptMediaKinds.includes(kind) ? kind : undefined;
}

/** Whether somebody who stops now has seen enough to come back. Times are in seconds. */
export const playedEnough = (position: number, duration: number, ended: boolean): boolean =>
  ended || (Number.isFinite(duration) && duration > 0 && position >= duration / 2);

export const keptLinkUntil = (expiresAt: number): number => expiresAt - keptLinkMarginMs;
export const isKeptLinkValid = (link: { until: number } | undefined, now: number): boolean =>
  link !== undefined && now < link.until;

type KeptFile = { name: string; size: number; modified: number };

/** Keeps the newest files that fit together. Unfinished downloads go. */
export function pruneKeptMedia<File extends KeptFile>(
  files: readonly File[],
  cap = keptMediaCapBytes,
): { keep: File[]; drop: File[] } {
  const whole = files
    .filter(({ name }) => !name.endsWith('.part'))
    .toSorted((one, other) => other.modified - one.modified);
  let total = 0;
  const firstBeyond = whole.findIndex(({ size }) => {
    total += size;
    return total > cap;
  });
  const keep = firstBeyond < 0 ? whole : whole.slice(0, firstBeyond);
  return { keep, drop: files.filter((file) => !keep.includes(file)) };
}
