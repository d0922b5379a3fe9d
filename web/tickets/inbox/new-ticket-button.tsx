/*
 * Offers a button that opens the dialog for a new internal ticket. The dialog's code sits behind a
 * dynamic import, and it is mounted only while `isOpen` is true, so closing it unmounts it and its
 * own state goes with it.
 */
import { TicketPlus } from 'lucide-react';
import { useState } from 'react';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button, type ButtonLook } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

const NewTicketDialog = onDemand(
  async () => (await import('../public/new-ticket-dialog.tsx')).NewTicketDialog,
);

/** Nothing for those who may not make internal tickets. */
export function NewTicketButton({ variant = 'secondary' }: Pick<ButtonLook, 'variant'>) {
  const canCreate = useVavadoSettings().data?.internalTickets.canCreate;
  const [isOpen, setOpen] = useState(false);
  // Stands below both hooks, which must run on every draw. Settings that have not arrived give
  // undefined, so the button stays away until they say yes.
  if (!canCreate) return null;
  return (
    <>
      <Button variant={variant} icon={<TicketPlus />} onClick={() => setOpen(true)}>
        {translate('New ticket')}
      </Button>
      {isOpen && <NewTicketDialog onClose={() => setOpen(false)} />}
    </>
  );
}
