import { keptUnsent, unsentKeys } from '#web/foundation/device/unsent.ts';

/** The longest text of each thing that somebody began on this device and that nobody else has, or else the name of a file. */
export const unsentWords = (): string[] =>
  unsentKeys()
    // The server has what was sent from there.
    .filter((key) => !key.startsWith('key.'))
    .flatMap((key) => {
      const { files, ...kept }: { files?: readonly { name: string }[] } = keptUnsent(key);
      const [longest] = textsIn(kept).toSorted((one, other) => other.length - one.length);
      const isSaved = 'saved' in kept && kept.saved === longest;
      return (isSaved ? undefined : longest) ?? files?.[0]?.name ?? [];
    });

/** Several words in a row: all else are names, times and addresses. */
const textsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return /\S\s+\S/.test(value) ? [value.trim()] : [];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
};
