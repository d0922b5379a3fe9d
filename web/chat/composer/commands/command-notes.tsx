/*
 * Lists notes that are marked as visible to the writer alone. It holds no state: a press on
 * Dismiss hands the note's id to the caller, and the note goes when the caller leaves it out of
 * `notes`.
 */
import { EyeOff, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './commands.module.css';

export type CommandNote = { id: string; text: ReactNode };

/** What commands answer to their writer alone. */
export const CommandNotes = ({
  notes,
  onDismiss,
}: {
  notes: readonly CommandNote[];
  /**
   * Gets nothing but the id, which is also the React key, so ids must be unique across notes of
   * different origin.
   */
  onDismiss: (id: string) => void;
}) => (
  <div role="status" className={style.notes}>
    {notes.map(({ id, text }) => (
      <div key={id} className={style.note}>
        <div>
          <small>
            <EyeOff />
            {translate('Only visible to you')}
          </small>
          {text}
        </div>
        <IconButton size="sm" label={translate('Dismiss')} icon={<X />} onClick={() => onDismiss(id)} />
      </div>
    ))}
  </div>
);
