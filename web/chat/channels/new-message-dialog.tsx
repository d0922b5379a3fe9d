/*
 * Lets someone pick recipients in a drawer and opens the conversation with them. The dialog holds
 * the choice; RecipientChoice filters the people, works out each new choice and reports it back.
 * The choice is either 'self' or a list of membership ids, so a note to self cannot be mixed with
 * other people. Submitting sends the ids, or an empty list for 'self', then closes the drawer and
 * goes to the conversation whose id comes back.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useId, useState } from 'react';
import { useNavigate } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './dialogs.module.css';
import { FindSomeone, isCalled } from './find-someone.tsx';
import { PersonChoice } from './person-choice.tsx';
import { openDirect } from './queries.ts';

/**
 * Counts the others only, as whoever writes is left out of the list.
 */
const MOST_PEOPLE = 7;
/** Fewer people are found without a search. */
const SEARCH_AFTER = 5;

/** Whom the message is for; `self`: it is a note to self. */
type Recipients = 'self' | readonly string[];

export function NewMessageDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate();
  const formId = useId();
  const [recipients, setRecipients] = useState<Recipients>([]);
  const opening = useMutation({ mutationFn: openDirect });
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // Works for both forms: 'self' is a string of length 4 and passes, so only an empty list stops
    // here. It has to stop, because an empty list is what gets sent for a note to self.
    if (recipients.length === 0) return;
    // Noted before the request, so that a late answer does not pull someone away from a page they
    // have since moved to.
    const isStillHere = notePlace();
    // React Query skips callbacks given to mutate once the component is unmounted, unlike those
    // given to useMutation. Moving onSuccess up there would make it run after a cancel as well.
    opening.mutate(recipients === 'self' ? [] : recipients, {
      // Not once the sheet is closed.
      onSuccess: ({ id }) => {
        onClose();
        if (isStillHere()) void navigate(`/app/chat/${id}`);
      },
    });
  };
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('New message')}
      footer={
        <>
          <Button type="submit" form={formId} disabled={recipients.length === 0} busy={opening.isPending}>
            {openLabel(recipients)}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={opening.error} />
      <form id={formId} onSubmit={submit} className={style.form}>
        <RecipientChoice recipients={recipients} onChange={setRecipients} />
      </form>
    </Drawer>
  );
}

function openLabel(recipients: Recipients): string {
  // Has to come first: the length of 'self' is 4, which would otherwise read as a group.
  if (recipients === 'self') return translate('Open my notes');
  return recipients.length > 1 ? translate('Start group') : translate('Start conversation');
}

type RecipientChoiceProps = { recipients: Recipients; onChange: (recipients: Recipients) => void };

function RecipientChoice({ recipients, onChange }: RecipientChoiceProps) {
  const me = useMe().me.membership?.id;
  const { data: people, error } = usePeople();
  // With 'self' chosen the list counts as empty, so ticking a person replaces the note to self
  // with that one person.
  const chosen = recipients === 'self' ? [] : recipients;
  // With seven chosen, ticking another does nothing, while unticking still works.
  const toggle = (membershipId: string) => {
    if (chosen.includes(membershipId)) onChange(chosen.filter((other) => other !== membershipId));
    else if (chosen.length < MOST_PEOPLE) onChange([...chosen, membershipId]);
  };
  // Empty until the people have loaded. The note to self is offered even then, but the search
  // field is not.
  const others = people?.filter(({ membershipId }) => membershipId !== me) ?? [];
  const [typed, setTyped] = useState('');
  // Whoever is chosen stays in sight.
  const found = others.filter((person) => isCalled(person, typed) || chosen.includes(person.membershipId));
  const takeFirst = () => {
    // Matches once more, because found also holds the people already chosen. With Cat Cole chosen
    // and 'EV' typed, found is Cat Cole and Eve, and Enter must take Eve.
    const first = found.find((person) => isCalled(person, typed));
    // The text stays when nobody matches, so it can be corrected.
    if (!first) return;
    // Enter only ever adds: toggling someone already chosen would untick them. Typing 'cole' a
    // second time finds Cat Cole again, changes nothing and does not move on to Gus Cole.
    if (!chosen.includes(first.membershipId)) toggle(first.membershipId);
    setTyped('');
  };
  const hintId = useId();
  return (
    <fieldset aria-describedby={hintId} className={fields.field}>
      <legend>{translate('Who is it for?')}</legend>
      <p id={hintId} className={fields.hint}>
        {translate('One person, or a small group of up to {n}. For more, make a channel.', {
          n: MOST_PEOPLE,
        })}
      </p>
      {others.length > SEARCH_AFTER && (
        <FindSomeone typed={typed} onType={setTyped} onTakeFirst={takeFirst} />
      )}
      <div className={classes(controls.choices, style.people)}>
        {typed === '' && (
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={recipients === 'self'}
              onChange={() => onChange(recipients === 'self' ? [] : 'self')}
            />
            <span>{translate('You (notes to self)')}</span>
          </label>
        )}
        {found.map((person) => (
          <PersonChoice
            key={person.membershipId}
            person={person}
            isTicked={chosen.includes(person.membershipId)}
            onToggle={() => toggle(person.membershipId)}
          />
        ))}
      </div>
      {typed !== '' && !others.some((person) => isCalled(person, typed)) && (
        <p className={fields.hint}>{translate('No one called that.')}</p>
      )}
      {!people && (error ? <ErrorNotice error={error} /> : <Loading />)}
    </fieldset>
  );
}
