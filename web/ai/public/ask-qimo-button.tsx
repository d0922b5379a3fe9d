/*
 * Draws a button that mounts the ask dialog while it is open and unmounts it on close, so nothing
 * typed there is kept in this component. Where useCanAskQimo says no, it draws nothing. The view
 * and ticket go on to the dialog, as null where the caller gave none.
 */
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { TicketListView } from '#shared/vocabulary/tickets.ts';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AskQimoDialog } from './ask-qimo-dialog.tsx';
import { useCanAskQimo } from './use-can-ask-qimo.ts';

type AskQimoButtonProps = {
  /** The inbox view that is open. */
  view?: TicketListView;
  ticket?: { id: string; number: number };
  small?: boolean;
};

/** Opens the dialog in which people say what should happen to tickets. Each time it starts afresh. */
export function AskQimoButton({ view, ticket, small = false }: AskQimoButtonProps) {
  const [isOpen, setOpen] = useState(false);
  // Called after useState and on each render, so the order of hooks stays the same whatever it
  // answers.
  if (!useCanAskQimo()) return null;
  return (
    <>
      <Button
        variant="secondary"
        size={small ? 'sm' : 'md'}
        icon={<Sparkles />}
        aria-label={translate('Ask Halvo Qimo')}
        onClick={() => setOpen(true)}
      >
        {inEnglish('Halvo Qimo')}
      </Button>
      {isOpen && (
        <AskQimoDialog
          view={view ?? null}
          ticket={ticket ?? null}
          picked={[]}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
