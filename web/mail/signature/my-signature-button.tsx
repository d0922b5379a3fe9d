/*
 * Opens the signature editor from a button whose label tells whether the person already has a
 * signature. The same query feeds the label and the dialog, so the button stays disabled until its
 * data is there.
 */
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useCan } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useMySignature } from './queries.ts';

const SignatureDialog = onDemand(async () => (await import('./signature-dialog.tsx')).SignatureDialog);

/** Stands with each mailbox. `address`: that mailbox's. */
export function MySignatureButton({ address }: { address: string }) {
  const works = useCan()('ticket.work');
  const { data } = useMySignature();
  const [isOpen, setOpen] = useState(false);
  // Stands after the hooks, because React needs them called in the same order on each render.
  if (!works) return null;
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        icon={<Sparkles />}
        data-help="signature-editor"
        disabled={!data}
        onClick={() => setOpen(true)}
      >
        {data?.signature ? translate('Edit my signature') : translate('Create my signature')}
      </Button>
      {isOpen && data && <SignatureDialog mine={data} address={address} onClose={() => setOpen(false)} />}
    </>
  );
}
