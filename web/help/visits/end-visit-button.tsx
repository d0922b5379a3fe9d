/*
 * Ends a visit in two steps: the button only opens the dialog, and confirming there sends the
 * request. Both show as busy while it runs.
 */
import { useState } from 'react';
import type { SupportVisit } from '#shared/records/support-visits.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { translate } from '#web/foundation/words.ts';
import { useEndSupportVisit } from './use-visit-action.ts';

type EndVisitButtonProps = { visit: Pick<SupportVisit, 'id' | 'repFirstName'>; size?: 'sm' };

/** Asks first: whoever is here may be in the middle of helping. */
export function EndVisitButton({ visit: { id, repFirstName: name }, size }: EndVisitButtonProps) {
  const [isAsking, setAsking] = useState(false);
  // The hook tells by toast how it went. `onSettled` below closes the dialog after a failure too,
  // so trying again starts from the button. The hook's own callbacks still run if the button has
  // gone with the visit by then.
  const ending = useEndSupportVisit();
  return (
    <>
      <Button variant="secondary" size={size} busy={ending.isPending} onClick={() => setAsking(true)}>
        {translate('End now')}
      </Button>
      <ConfirmDialog
        open={isAsking}
        title={translate("End Halvo Support's visit now?")}
        text={translate(
          '{name} loses access straight away. The record of the visit stays under Support visits.',
          { name },
        )}
        confirmLabel={translate('End visit')}
        danger
        busy={ending.isPending}
        onConfirm={() => ending.mutate(id, { onSettled: () => setAsking(false) })}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
