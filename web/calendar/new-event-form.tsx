/*
 * Makes a calendar event out of a conversation. The unsent form holds only what the person chose;
 * hours, guests and posting are filled in from the clock and the conversation at each drawing.
 * Sending turns the result into one request, and success clears the form and closes it, unless the
 * form has changed since. Below stand the parts it is drawn with, among them the search for people
 * to invite.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { timeWithOffset } from '#web/foundation/compose/local-times.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople, useStillThere } from '#web/foundation/queries.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, tooLong, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './calendar.module.css';
import { usualTimes } from './calendar-start.ts';
import { makeEvent } from './queries.ts';

type NewEventFormProps = { conversation: Conversation; title: string; onDone: () => void };

/** What was chosen. What is absent follows from the hour and the conversation. */
type Form = {
  title: string;
  /**
   * Absent means the proposed day; an emptied field is '' and stays empty.
   */
  day?: string;
  from?: string;
  to?: string;
  allDay: boolean;
  meet: boolean;
  /**
   * Absent means the guests that follow from the conversation, an empty list that nobody is to be
   * invited.
   */
  invited?: readonly string[];
  /**
   * Absent counts as yes wherever posting is possible.
   */
  posts?: boolean;
};

export function NewEventForm({ conversation, title: typed, onDone }: NewEventFormProps) {
  const { id, kind, title: place, joined, can, members } = conversation;
  const me = useMe().me.membership?.id;
  // The key holds the conversation and the typed title, so forms begun with another title or
  // elsewhere are kept apart.
  const { form, change, sendOnce, clear, wasWritten, store } = useUnsentForm<Form>(`event.${id}.${typed}`, {
    title: typed,
    allDay: false,
    meet: false,
  });
  // Worked out once, when the form appears. Otherwise the proposed hours would jump while somebody
  // fills it in: from 11:00 to 12:00 as soon as the clock passes 11.
  const [usual] = useState(usualTimes);
  // The defaults stand in for undefined alone. A cleared day therefore does not spring back to the
  // proposal, but keeps the form from being sent.
  const { title, day = usual.day, from = usual.from, to = usual.to, allDay, meet } = form;
  const others = members.map(({ membershipId }) => membershipId).filter((other) => other !== me);
  // In a ticket's discussion is everyone who sees the ticket.
  const invited = useStillThere(form.invited ?? (kind === 'channel' || kind === 'ticket' ? [] : others));
  // A ticket's discussion offers no posting, whatever the person may do there.
  const canPost = can.post && joined && kind !== 'ticket';
  // canPost comes first, so an earlier tick has no effect where posting isn't possible.
  const posts = canPost && (form.posts ?? true);
  const toast = useToast();
  const n = invited.length;

  // A whole day sends the same bare day as start and end; otherwise both are the day with an hour
  // and its offset. `shareIn` is left out entirely when nothing is to be posted. What onMutate
  // returns, the form as it was sent, reaches onSuccess as its third argument.
  const making = useMutation({
    mutationFn: () =>
      sendOnce(
        {
          title: title.trim(),
          start: allDay ? day : timeWithOffset(day, from),
          end: allDay ? day : timeWithOffset(day, to),
          allDay,
          timeZone: ownTimeZone(),
          meet,
          invite: [...invited],
          ...(posts && { shareIn: id }),
        },
        makeEvent,
      ),
    onMutate: store.get,
    onSuccess: (_, __, submitted) => {
      // Said in any case, since the event exists even if the form has moved on.
      toast(madeText(n));
      // Whoever closed it and came back may have begun the next one.
      if (store.get() !== submitted) return;
      // Cleared before closing, so that the event just made isn't offered again as an unsent form.
      clear();
      onDone();
    },
  });
  // Hours are compared as text, which works because both have two digits: "09:30" comes before
  // "10:00". From "23:00" to "00:30" is refused, and so is an empty end, as no text is less than
  // ''.
  const isReady =
    title.trim() !== '' &&
    !tooLong(title, LONGEST_TITLE) &&
    day !== '' &&
    (allDay || (from !== '' && from < to));
  return (
    <form
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load a page.
        event.preventDefault();
        // A second submit while the first is under way must not make a second event.
        if (isReady && !making.isPending) making.mutate();
      }}
    >
      <fieldset className={panel.column} disabled={making.isPending}>
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <ErrorNotice error={making.error} />
        <TextField
          autoFocus
          dir="auto"
          label={translate('Title')}
          placeholder={translate('Quote review with Café Linden')}
          maxLength={LONGEST_TITLE}
          error={tooLong(title, LONGEST_TITLE)}
          value={title}
          onChange={({ target }) => change({ title: target.value })}
        />
        <div className={style.times}>
          <TextField
            type="date"
            label={translate('Day')}
            value={day}
            onChange={({ target }) => change({ day: target.value })}
          />
          {!allDay && (
            <>
              <TextField
                type="time"
                label={translate('From')}
                value={from}
                onChange={({ target }) => change({ from: target.value })}
              />
              <TextField
                type="time"
                label={translate('To|time')}
                value={to}
                onChange={({ target }) => change({ to: target.value })}
              />
            </>
          )}
        </div>
        {!allDay && from !== '' && to !== '' && from >= to && (
          <p role="status" className={text.small}>
            {translate('An event starts and ends on the same day.')}
          </p>
        )}
        <div className={controls.choices}>
          <Tick
            label={translate('All day')}
            checked={allDay}
            onChange={(checked) => change({ allDay: checked })}
          />
          <Tick
            label={translate('Add a Google Meet video call')}
            checked={meet}
            onChange={(checked) => change({ meet: checked })}
          />
        </div>
        <Invited invited={invited} onChange={(next) => change({ invited: next })} />
        <p className={classes(text.small, text.muted)}>
          {translate('Google emails each of them an invitation, to their Halvo Account email.')}
        </p>
        {canPost && (
          <Tick
            label={
              kind === 'channel'
                ? translate('Post it in #{title}', { title: place })
                : translate('Post it in this conversation')
            }
            checked={posts}
            onChange={(checked) => change({ posts: checked })}
          />
        )}
        <div>
          <Button type="submit" busy={making.isPending} disabled={!isReady}>
            {translate('Make the event')}
          </Button>
        </div>
      </fieldset>
    </form>
  );
}

/**
 * Used twice: maxLength limits what is typed into the field, but not a title that came with the
 * command, which tooLong catches.
 */
const LONGEST_TITLE = 200;

/**
 * One guest has a sentence of its own, because the word for people changes with the number.
 */
function madeText(n: number): string {
  if (n === 0) return translate('Event made in your Google Calendar.');
  return n === 1
    ? translate('Event made. 1 person was invited by Google.')
    : translate('Event made. {n} people were invited by Google.', { n });
}

type TickProps = { label: string; checked: boolean; onChange: (checked: boolean) => void };

/**
 * The label encloses the box, so a click on the words ticks it too. The state stays with the
 * caller.
 */
const Tick = ({ label, checked, onChange }: TickProps) => (
  <label className={controls.choice}>
    <input type="checkbox" checked={checked} onChange={({ target }) => onChange(target.checked)} />
    <span>{label}</span>
  </label>
);

const MOST_INVITED = 50;

type InvitedProps = { invited: readonly string[]; onChange: (invited: readonly string[]) => void };

/**
 * Holds only the search words; the chosen people belong to the form. The search narrows who is
 * listed, while `ticked` stays complete, so somebody who is filtered out remains invited and
 * counted.
 */
function Invited({ invited, onChange }: InvitedProps) {
  const me = useMe().me.membership?.id;
  // An empty list until the people have loaded.
  const people = usePeople().data?.filter(({ membershipId }) => membershipId !== me) ?? [];
  const [words, setWords] = useState('');
  const n = invited.length;
  // Blank words are part of every name, so everyone is listed before a search.
  const found = people.filter(({ name }) => name.toLowerCase().includes(words.trim().toLowerCase()));
  return (
    <PeopleTicks
      legend={translate('Invite people from your team') + (n > 0 ? ` (${n})` : '')}
      hint={
        <TextField
          type="search"
          label={translate('Find someone')}
          value={words}
          onKeyDown={(event) => {
            // It looks for people, and makes no event.
            if (event.key === 'Enter') event.preventDefault();
          }}
          onChange={({ target }) => setWords(target.value)}
        />
      }
      people={found}
      ticked={invited}
      most={MOST_INVITED}
      onChange={onChange}
    />
  );
}
