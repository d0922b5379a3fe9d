/*
 * Toggles whether one item is shown to the support member, with the visit's shared state deciding
 * the label, the pressed state and the action.
 */
import { LifeBuoy } from 'lucide-react';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSupportVisit } from '../visits/support-visit.ts';

type ShowToSupportButtonProps = { kind: ShownItemKind; itemId: string; size?: 'sm' };

/** Shows one thing to the member of Halvo Support who is here, and takes it back. Nothing while nobody is. */
export function ShowToSupportButton({ kind, itemId, size }: ShowToSupportButtonProps) {
  // While a change is under way, isBusy disables the button, so a second press cannot send the
  // opposite request before the first is done.
  const { visit, isShown, show, unshow, isBusy } = useSupportVisit();
  if (!visit) return null;
  // Read anew on each render, so the label and the action of a press agree.
  const shown = isShown(kind, itemId);
  return (
    <IconButton
      size={size}
      label={shown ? translate('Stop showing to Halvo Support') : translate('Show to Halvo Support')}
      icon={isBusy ? <Spinner /> : <LifeBuoy />}
      aria-pressed={shown}
      disabled={isBusy}
      aria-busy={isBusy || undefined}
      onClick={() => (shown ? unshow : show)(kind, itemId)}
    />
  );
}
