/*
 * Lets someone tick whose tickets the inbox shows, and saves that as their choice. The ticks are
 * one set of ids that belongs to the dialog; the rows for oneself, for colleagues and for nobody
 * are all drawn by the same function over that set. Confirming splits the set into people and a
 * flag for unassigned tickets. Only after a successful save is the caller told, and then the
 * dialog closes.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { InboxWhose } from '#shared/records/tickets.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveInboxWhose } from '../queries.ts';
import style from './choose-people-dialog.module.css';

type ChoosePeopleDialogProps = {
  saved: InboxWhose | undefined;
  onSaved: () => void;
  onClose: () => void;
};

/** Stands for the tickets that nobody has, among the ids of the people. */
const NOBODY = 'none';

export function ChoosePeopleDialog({ saved, onSaved, onClose }: ChoosePeopleDialogProps) {
  const me = useMe().me.membership?.id ?? '';
  // The starting ticks are worked out once, when the dialog is first drawn. A later change of
  // `saved` does not overwrite what has been ticked since.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(() => tickedAtFirst(saved, me));
  const save = useMutation({
    mutationFn: async () => {
      // Thrown inside the mutation, so it arrives as `save.error` and shows in the same notice as
      // a failed save. Nothing is sent.
      if (ticked.size === 0) throw new UserError(translate('Tick at least one.'));
      // Ticks of {a, none} are saved as people [a] with `unassigned` true.
      const people = [...ticked].filter((id) => id !== NOBODY);
      return saveInboxWhose({ whose: 'people', people, unassigned: ticked.has(NOBODY) });
    },
    onSuccess: () => {
      onSaved();
      onClose();
    },
  });
  const tickBox = (id: string, label: string) => (
    <label key={id} className={controls.choice}>
      <input
        type="checkbox"
        checked={ticked.has(id)}
        onChange={() => {
          // Flips one id and makes a new set, which React needs to see a change: {a, b} with b
          // gives {a}, with c gives {a, b, c}. The reset then removes the error of an earlier
          // attempt.
          setTicked((old) => old.symmetricDifference(new Set([id])));
          save.reset();
        }}
      />
      <span dir="auto">{label}</span>
    </label>
  );
  return (
    <ConfirmDialog
      open
      title={translate('Whose tickets to show')}
      text={
        <>
          <p>
            {translate(
              'Tick the people whose tickets you want in one list. The Inbox opens on it next time too, and its count follows it.',
            )}
          </p>
          <div className={style.people}>
            {tickBox(me, translate('Mine'))}
            <Colleagues me={me} tickBox={tickBox} />
            {tickBox(NOBODY, translate('Not given to anyone'))}
          </div>
          <ErrorNotice error={save.error} />
        </>
      }
      confirmLabel={translate('Show these')}
      busy={save.isPending}
      onConfirm={() => save.mutate()}
      onCancel={onClose}
    />
  );
}

type ColleaguesProps = { me: string; tickBox: (id: string, label: string) => React.ReactNode };

function Colleagues({ me, tickBox }: ColleaguesProps) {
  const { data: people, error } = usePeople();
  if (!people) return error ? <ErrorNotice error={error} /> : <Loading />;
  // One's own row is drawn by the dialog itself, so it is left out here to avoid a second box for
  // the same id.
  return people
    .filter(({ membershipId, guest }) => membershipId !== me && !guest)
    .map(({ membershipId, name }) => tickBox(membershipId, name));
}

/**
 * Without a saved choice of people, only oneself is ticked.
 */
function tickedAtFirst(saved: InboxWhose | undefined, me: string): ReadonlySet<string> {
  if (saved?.whose !== 'people') return new Set([me]);
  return new Set([
    ...saved.people.map(({ membershipId }) => membershipId),
    ...(saved.unassigned ? [NOBODY] : []),
  ]);
}
