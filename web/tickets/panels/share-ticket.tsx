/*
 * Shows the button that opens the share dialog, which is mounted only while open, so each opening
 * starts with a fresh mutation.
 */
import { Share } from 'lucide-react';
import { useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * The dialog's code sits behind a dynamic import, apart from the code of this button.
 */
const ShareTicketDialog = onDemand(async () => (await import('./share-ticket-dialog.tsx')).ShareTicketDialog);

export function ShareTicket({ ticket }: { ticket: Pick<Ticket, 'id' | 'number'> }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <IconButton
        size="sm"
        label={translate('Share to a channel')}
        icon={<Share />}
        onClick={() => setOpen(true)}
      />
      {isOpen && <ShareTicketDialog ticket={ticket} onClose={() => setOpen(false)} />}
    </>
  );
}
