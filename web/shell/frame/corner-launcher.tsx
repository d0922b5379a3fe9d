import { SquarePen } from 'lucide-react';
import { translate } from '#web/foundation/words.ts';
import { parts } from '../features.ts';
import style from './corner-launcher.module.css';
import { openDialog } from './dialogs.tsx';

/** The round buttons that float in the corner of a wide window and of the phone's Home. */
export function CornerLauncher({ variant = 'corner' }: { variant?: 'corner' | 'fab' }) {
  const { SibboLauncher, NewMessageDialog } = parts;
  return (
    <div className={style.corner}>
      {SibboLauncher && <SibboLauncher variant={variant} />}
      {NewMessageDialog && (
        <button
          type="button"
          className={style.button}
          aria-label={translate('New message')}
          title={translate('New message')}
          onClick={() => openDialog({ name: 'newMessage' })}
        >
          <SquarePen />
        </button>
      )}
    </div>
  );
}
