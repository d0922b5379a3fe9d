/*
 * Puts one question for each unnamed speaker and lets the host pick a person as the answer. The
 * list above holds which question is open, and the choice below it turns a press into a membership
 * id and a name. That pair goes up through `onName` together with the label; the question itself
 * goes away only when the parent stops passing its label.
 */
import { useState } from 'react';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './summary.module.css';

type SpeakerQuestionsProps = {
  /** "Speaker 2" */
  labels: readonly string[];
  busy: boolean;
  onName: (label: string, person: { membershipId: string; name: string }) => void;
};

/** Asks who somebody was whom Sibbo could not name. */
export function SpeakerQuestions({ labels, busy, onName }: SpeakerQuestionsProps) {
  // A single label, not a set, so opening one question closes the other. Labels must be unique, as
  // they also serve as keys.
  const [open, setOpen] = useState<string | null>(null);
  return labels.map((label) => (
    <section key={label} className={style.question}>
      <div>
        <h3>{translate('Who is {label}?', { label })}</h3>
        <p>{translate('The summary will use their name instead.')}</p>
      </div>
      <Button
        size="sm"
        variant="secondary"
        aria-label={translate('Say who {label} is', { label })}
        aria-expanded={open === label}
        disabled={busy}
        onClick={() => setOpen(open === label ? null : label)}
      >
        {translate('Choose')}
      </Button>
      {open === label && (
        <PersonChoice
          busy={busy}
          onCancel={() => setOpen(null)}
          onChoose={(person) => {
            // Closed before the name is passed on, so the choice does not stay open while the
            // parent is at work.
            setOpen(null);
            onName(label, person);
          }}
        />
      )}
    </section>
  ));
}

type PersonChoiceProps = {
  busy: boolean;
  onChoose: (person: { membershipId: string; name: string }) => void;
  onCancel: () => void;
};

function PersonChoice({ busy, onChoose, onCancel }: PersonChoiceProps) {
  // Somebody without a membership here gets no button for themselves, as there would be no id to
  // pass on.
  const { membership, user } = useMe().me;
  const { data: people } = usePeople();
  const name = user.displayName;
  // Guests cannot be chosen, and the host is left out because their own button stands first. It
  // stays undefined until the people have arrived, which shows the loading sign; an empty list
  // shows no further buttons.
  const others = people?.filter(({ guest, membershipId }) => !guest && membershipId !== membership?.id);
  return (
    <div className={style.people}>
      {membership && (
        <Button
          size="sm"
          variant="secondary"
          disabled={busy}
          onClick={() => onChoose({ membershipId: membership.id, name })}
        >
          {translate('You ({name})', { name })}
        </Button>
      )}
      {others ? (
        others.map((person) => (
          <Button
            key={person.membershipId}
            size="sm"
            variant="secondary"
            disabled={busy}
            onClick={() => onChoose(person)}
          >
            <PersonAvatar membershipId={person.membershipId} name={person.name} size={18} />
            <span dir="auto">{person.name}</span>
          </Button>
        ))
      ) : (
        <Loading />
      )}
      <Button size="sm" variant="ghost" onClick={onCancel}>
        {translate('Cancel')}
      </Button>
    </div>
  );
}
