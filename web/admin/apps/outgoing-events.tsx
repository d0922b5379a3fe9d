/*
 * Edits which events an app hears of, where they go and which channels count, and lists its latest
 * deliveries. The form holds edits alone: a field nobody touched is absent, and what is shown
 * falls back to the app's saved value. Saving sends the edits through changeAppEvents, then drops
 * from the store those that still equal what was sent. The first tick in a list therefore copies
 * the whole saved list into the edits with one entry changed.
 */
import { useMutation } from '@tanstack/react-query';
import type { AppDelivery, IntegrationApp } from '#shared/records/apps.ts';
import { WEBHOOK_EVENT_LABELS, WEBHOOK_EVENTS, type WebhookEvent } from '#shared/vocabulary/apps.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './apps.module.css';
import { useOpenChannels } from './incoming-webhooks.tsx';
import { changeAppEvents } from './queries.ts';

/**
 * A missing field means untouched, which is not the same as empty: events as [] is sent as an
 * empty list, while missing events are left out of the request.
 */
type Edits = { eventsUrl?: string; events?: readonly WebhookEvent[]; eventChannels?: readonly string[] };

const UNCHANGED: Edits = {};

/**
 * Builds a new list and leaves the given one alone, as that may belong to the app record. Toggling
 * 'a' in ['a', 'b'] gives ['b'], and toggling it again gives ['b', 'a'], so the order isn't kept.
 */
const toggled = <Value,>(list: readonly Value[], value: Value): Value[] =>
  list.includes(value) ? list.filter((other) => other !== value) : [...list, value];

/** What an app hears of, and what became of the latest. Only what somebody edited is saved: colleagues may edit the rest. */
export function OutgoingEvents({ app }: { app: IntegrationApp }) {
  const { id, name, deliveries } = app;
  const toast = useToast();
  const channels = useOpenChannels();
  // The key holds the app's id, which keeps the edits of two apps apart. wasWritten also opens the
  // fold, so that edits begun earlier aren't hidden inside it.
  const { form: edits, store, change, clear, wasWritten } = useUnsentForm(`app-events.${id}`, UNCHANGED);
  const saving = useMutation({
    // The address is split from the lists because it alone is reworked: spaces around it are cut,
    // and an address of nothing but spaces becomes null. When it is undefined, spreading false
    // adds no field at all.
    mutationFn: ({ eventsUrl, ...lists }: Edits) =>
      changeAppEvents(id, {
        ...lists,
        ...(eventsUrl !== undefined && { eventsUrl: eventsUrl.trim() || null }),
      }),
    // The comparison is by identity. If list A was sent and a tick has since put list B in its
    // place, B stays in the store; a field still holding A goes, and the form shows the app's own
    // value again. Since toggled builds a new list each time, ticking and unticking during the
    // request also counts as a change.
    onSuccess: (_, sent) => {
      // What was changed while this was on its way is still to be saved.
      store.set((now) =>
        Object.fromEntries(
          Object.entries(now).filter(([field, value]) => sent[field as keyof Edits] !== value),
        ),
      );
      toast(translate('Saved'));
    },
  });
  // An edited list replaces the saved one whole. The address field uses ?? in the same way, so an
  // address somebody emptied stays empty instead of springing back to the saved one.
  const events = edits.events ?? app.events;
  // The app holds channels as objects and the edits hold ids, so the saved ones are reduced to ids
  // first. A saved channel that is not among the open ones gets no checkbox, but its id stays in
  // the list and is sent along when another channel is ticked.
  const eventChannels = edits.eventChannels ?? app.eventChannels.map((channel) => channel.id);
  // The channels are shown while message.created is ticked, whether saved yet or not. Unticking it
  // hides them without touching eventChannels, so ticking it again brings back the same choice.
  return (
    <Fold
      title={translate('Outgoing webhooks: tell the app what happens')}
      startsOpen={app.events.length > 0 || wasWritten}
    >
      <form
        className={style.fields}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // The edits are handed over as they are at this moment, and onSuccess gets the same
          // object back as sent. That is what lets it tell later changes apart.
          if (!saving.isPending) saving.mutate(edits);
        }}
      >
        <ErrorNotice error={saving.error} />
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <TextField
          label={translate('Send events to')}
          hint={translate(
            'Halvo Varno sends a signed POST for each event and tries again for about 10 hours if the app doesn’t answer.',
          )}
          inputMode="url"
          dir="ltr"
          autoComplete="off"
          placeholder={inEnglish('https://hooks.example.com/halvo-varno')}
          value={edits.eventsUrl ?? app.eventsUrl ?? ''}
          onChange={({ target }) => change({ eventsUrl: target.value })}
        />
        <fieldset>
          <legend>{translate('Events')}</legend>
          <div className={controls.choices}>
            {WEBHOOK_EVENTS.map((event) => (
              <label key={event} className={controls.choice}>
                <input
                  type="checkbox"
                  checked={events.includes(event)}
                  onChange={() => change({ events: toggled(events, event) })}
                />
                <span>
                  <code dir="ltr">{event}</code>: {translate(WEBHOOK_EVENT_LABELS[event])}
                </span>
              </label>
            ))}
          </div>
        </fieldset>
        {events.includes('message.created') && (
          <fieldset>
            <legend>{translate('Channels whose messages are sent')}</legend>
            <div className={classes(controls.choices, style.channels)}>
              {channels.map((channel) => (
                <label key={channel.id} className={controls.choice}>
                  <input
                    type="checkbox"
                    checked={eventChannels.includes(channel.id)}
                    onChange={() => change({ eventChannels: toggled(eventChannels, channel.id) })}
                  />
                  <span dir="auto">#{channel.title}</span>
                </label>
              ))}
            </div>
            <p>
              {translate(
                'Direct messages and tickets’ team discussions are never sent. Tickets in mailboxes open only to chosen people aren’t either.',
              )}
            </p>
          </fieldset>
        )}
        <footer>
          <Button type="submit" variant="secondary" busy={saving.isPending}>
            {translate('Save')}
          </Button>
        </footer>
      </form>
      {deliveries.length > 0 && (
        <table className={style.deliveries}>
          <caption className={text.hidden}>{translate('Latest events sent to {name}', { name })}</caption>
          <thead>
            <tr>
              <th scope="col">{translate('Event')}</th>
              <th scope="col">{translate('When')}</th>
              <th scope="col">{translate('Result')}</th>
            </tr>
          </thead>
          <tbody>
            {deliveries.map((delivery) => (
              <tr key={delivery.id}>
                <td>
                  <code dir="ltr">{delivery.event}</code>
                </td>
                <td>{formatDateTime(delivery.createdAt)}</td>
                <td>
                  <DeliveryResult delivery={delivery} />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </Fold>
  );
}

function DeliveryResult({ delivery: { status: state, attempts, lastStatus } }: { delivery: AppDelivery }) {
  const status = lastStatus ?? '';
  // Sent and failed are settled first; any other state counts as still under way. There, 0
  // attempts reads as waiting, while 3 attempts with a last status of 503 read "Trying again (3
  // tries, 503)". Without a last status the text leaves it out.
  if (state === 'sent') return <Badge tone="good">{translate('Sent')}</Badge>;
  if (state === 'failed') {
    return (
      <Badge tone="bad">{status ? translate('Gave up ({status})', { status }) : translate('Gave up')}</Badge>
    );
  }
  const tries = attempts;
  if (tries === 0) return <Badge tone="warn">{translate('Waiting')}</Badge>;
  return (
    <Badge tone="warn">
      {status
        ? translate('Trying again ({tries} tries, {status})', { tries, status })
        : translate('Trying again ({tries} tries)', { tries })}
    </Badge>
  );
}
