/*
 * Shows the names that `splitClientNames` picks for `max`, then how many more there are, and keeps
 * the full list in the tooltip.
 */
import { formatNumber } from '#web/foundation/format.ts';
import { splitClientNames } from '../times.ts';

type ClientNamesProps = { names: readonly string[]; max?: number; className?: string };

/** Those whom a meeting was about. */
export function ClientNames({ names, max = 2, className }: ClientNamesProps) {
  // Without names there is no element at all.
  if (names.length === 0) return null;
  const { shown, more } = splitClientNames(names, max);
  return (
    <small dir="auto" title={names.join(', ')} className={className}>
      {shown}
      {more > 0 && ` +${formatNumber(more)}`}
    </small>
  );
}
