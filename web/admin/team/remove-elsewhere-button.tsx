/*
 * Offers to take somebody who has left out of the other apps they are still in. The shared hook
 * supplies the app list, the tick list for the dialog and the sending; this component adds the
 * button, the dialog and the check that the sign-in is fresh. Nothing is shown while the list of
 * apps is empty.
 */
import { useState } from 'react';
import { askSignIn } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { elsewhereAppLabel } from './elsewhere-words.ts';
import style from './team-page.module.css';
import { type Leaver, useRemoveElsewhere } from './use-remove-elsewhere.tsx';

/** Of somebody who has left: the other apps in which they still are. `isFresh`: whether the sign-in is. */
export function RemoveElsewhereButton({ leaver, isFresh }: { leaver: Leaver; isFresh: () => boolean }) {
  const { displayName: name } = leaver;
  const { apps, picked, choice, send } = useRemoveElsewhere(leaver);
  const [isAsking, setAsking] = useState(false);
  // A failed request is told by send itself, which then answers 0 instead of throwing, so the
  // dialog closes after a failure as well.
  const removing = useAction(send, () => setAsking(false));
  // This return stays below the hooks, which React needs in the same order on every render.
  if (apps.length === 0) return null;
  // Without an app that can be ticked the dialog would have nothing to choose, so the button is
  // left out and only the list of apps stays.
  const canAsk = apps.some(({ canRemove, pending }) => canRemove && !pending);
  const confirm = () => {
    // Freshness is asked again at the press, since the sign-in may have aged since the label was
    // drawn. With a fresh sign-in and nothing ticked, the press does nothing.
    if (!isFresh()) askSignIn('reauth', '/app/team');
    else if (picked > 0) removing.mutate();
  };
  const verb = picked > 0 ? translate('Remove') : translate('Tick an app first');
  return (
    <>
      <small>{translate('Still in {apps}', { apps: withCommas(apps.map(elsewhereAppLabel)) })}</small>
      {canAsk && (
        <Button
          variant="ghost"
          size="sm"
          aria-label={translate('Remove {name} from your other apps', { name })}
          onClick={() => setAsking(true)}
        >
          {translate('Remove from other apps')}
        </Button>
      )}
      <ConfirmDialog
        open={isAsking}
        title={translate('Remove {name} from your other apps?', { name })}
        text={
          <div className={style.question}>
            <p>{translate('They no longer use Halvo Varno. Tick the apps to remove them from too.')}</p>
            {choice}
          </div>
        }
        confirmLabel={isFresh() ? verb : translate('Confirm it’s you first')}
        danger
        busy={removing.isPending}
        onConfirm={confirm}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
