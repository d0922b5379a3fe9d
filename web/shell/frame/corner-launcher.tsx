import { SquarePen } from 'lucide-react';
import { SibboLauncher } from '#web/assistant/public/sibbo-launcher.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './corner-launcher.module.css';
import { openDialog } from './dialogs.tsx';

/** The round buttons that float in the corner of a wide window and of the phone's Home. */
export function CornerLauncher({ variant = 'corner' }: { variant?: 'corner' | 'fab' }) {
  return (
    <div className={style.corner}>
      <SibboLauncher variant={variant} />
      <button
        type="button"
        className={style.button}
        aria-label={translate('New message')}
        title={translate('New message')}
        onClick={() => openDialog({ name: 'newMessage' })}
      >
        <SquarePen />
      </button>
    </div>
  );
}
