/*
 * Collects an internal ticket in a drawer and creates it. The fields live in a kept store rather
 * than in component state, so closing the drawer loses nothing; each edit goes through change()
 * and comes back by useStore. Files go through useKeptFiles into the same store. Submitting sends
 * the fields with the ids of the finished uploads, then empties the store, links the client if
 * wanted, closes the drawer and opens the ticket. Because the answer may come after the person has
 * left or written on, the last steps depend on what the store holds and where the person is.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { PRIORITIES, PRIORITY_LABELS, type Priority, TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import { useKeptFiles } from '#web/files/public/kept-files.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { dropAreaMark, useDropArea } from '#web/files/public/sending/drop-area.ts';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import { useIsSpeaking } from '#web/foundation/compose/use-voice-notes.tsx';
import { WriteBox } from '#web/foundation/compose/write-box.tsx';
import { withSpoken } from '#web/foundation/dictation/written-text.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { useCategories, usePeople } from '#web/foundation/queries.ts';
import { keptAttempts, NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { createTicket, linkClient } from '../queries.ts';
import { isBegun, NOTHING, ticketStore, type UnsentTicket } from '../unsent-ticket.ts';

/**
 * Client and subject are starting points given by the opener. Both also go into the name under
 * which the unsent ticket is kept.
 */
type NewTicketDialogProps = {
  onClose: () => void;
  /** The record in the CRM that the person was looking at. */
  client?: { id: string; name: string };
  /**
   * Fills the subject field of a ticket not yet begun; it never replaces kept words.
   */
  subject?: string;
};

/** Writes an internal ticket. What was typed is there again when the sheet was closed in between. */
export function NewTicketDialog({ onClose, client, subject: given = '' }: NewTicketDialogProps) {
  const me = useMe().me.membership?.id ?? '';
  // Person, client and given subject each separate one unsent ticket from another: person ann and
  // client c1 without a subject give new-ticket.ann.c1. Empty parts are dropped. The name is fixed
  // at mounting, so changed props cannot switch the store under a half-written ticket.
  const [name] = useState(() => ['new-ticket', me, client?.id, given].filter(Boolean).join('.'));
  const store = ticketStore(name);
  // Worked out once, at mounting, so that it tells of an earlier visit and does not turn true as
  // the person types now. The given subject is stored first, but only over an untouched store, and
  // is passed to isBegun so that it can be told from the person's own words.
  const [wasWritten] = useState(() => {
    if (given && store.get() === NOTHING) store.set({ ...NOTHING, subject: given });
    return isBegun(store.get(), given);
  });
  // Attempts are kept under the same name as the words, so both are found again after the drawer
  // was closed.
  const attempts = keptAttempts(name);
  const written = useStore(store);
  const { subject, details, priority, categoryId } = written;
  // Undefined means that nobody has chosen yet, and the writer is suggested. Null is a choice,
  // “Nobody yet”, and must stay null; a plain ?? would turn it back into the writer.
  const assigneeId = written.assigneeId === undefined ? me : written.assigneeId;
  // Merges into what the store holds at that moment, not into the values of the last render, so
  // two changes in quick succession both survive. The result is a new object each time, which the
  // check after creating relies on.
  const change = (changed: Partial<UnsentTicket>) => store.set((typed) => ({ ...typed, ...changed }));
  const uploads = useKeptFiles(store, name, (files) => change({ files }));
  const [linksClient, setLinksClient] = useState(client !== undefined);
  const form = useRef<HTMLFormElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const formId = useId();
  const toast = useToast();
  const navigate = useNavigate();

  const creating = useMutation({
    mutationFn: async () => {
      // Remembers which object was in the store on sending. It travels with the ticket to
      // onSuccess, where it shows whether anything was written in the meantime.
      const submitted = store.get();
      const fileIds = uploads.ready.map(({ id }) => id);
      const made = { subject, details, assigneeMembershipId: assigneeId, priority, categoryId, fileIds };
      const { ticket } = await sendOnce(attempts, made, createTicket);
      return { ...ticket, submitted };
    },
    onMutate: notePlace,
    // The third argument is what notePlace returned in onMutate: a function that tells whether the
    // person is still at the place where they submitted.
    onSuccess: async ({ id, number, submitted }, _, isStillHere) => {
      // Whoever went elsewhere and came back may have written on by then.
      const isSame = store.get() === submitted;
      // Compared by identity: even one letter typed later makes a new object, and then the words
      // and files stay.
      if (isSame) {
        uploads.clear(uploads.ready);
        store.set(NOTHING);
      }
      // The ticket exists by now, so a failed link must not make the whole creation count as
      // failed. It is caught and told in a toast, and the rest goes on as usual.
      if (client && linksClient) {
        await linkClient(id, client.id).catch(() =>
          toast(translate('Created, but linking to the client failed'), 'error'),
        );
      }
      toast(translate('Ticket #{number} created', { number }));
      // With newer words in the store, the drawer stays open and nobody is led away from them.
      if (!isSame) return;
      onClose();
      // Somebody who has moved on gets the toast but is not pulled over to the ticket.
      if (isStillHere()) void navigate(`/app/tickets/${id}`);
    },
  });
  const isBusy = creating.isPending;
  const isSpeaking = useIsSpeaking(store);
  // A subject of spaces alone counts as empty. Running or failed uploads and unfinished speech
  // hold the ticket back, since it would otherwise go out without them.
  const canCreate = subject.trim() !== '' && !uploads.busy && !uploads.failed && !isBusy && !isSpeaking;
  const dropLabel = translate('Drop to attach to the new ticket');
  // While the ticket is being created there is no handler for dropped files, as they would miss
  // the list of ids already sent.
  useDropArea(form, dropLabel, isBusy ? undefined : uploads.add);
  return (
    <Drawer
      open
      onClose={() => {
        // The drawer's own ways of closing do not pass through the disabled Cancel button, so they
        // are checked here.
        if (!isBusy) onClose();
      }}
      title={translate('New ticket')}
      footer={
        <>
          <Button type="submit" form={formId} busy={isBusy} disabled={!canCreate}>
            {translate('Create ticket')}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        {...dropAreaMark}
        ref={form}
        id={formId}
        className={panel.column}
        noValidate
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself and loading a page. canCreate is
          // asked again because a submit need not come from the button.
          event.preventDefault();
          if (canCreate) creating.mutate();
        }}
      >
        <p className={text.soft}>
          {translate(
            'An internal ticket for your team: a bug, a call to follow up, a job for a colleague. No email is sent to anyone.',
          )}
        </p>
        {wasWritten && isBegun(written, given) && (
          <p className={text.small}>
            {translate('You began this ticket earlier.')}{' '}
            <button
              type="button"
              className={text.link}
              onClick={() => {
                // Files, attempts and words go together: old attempts belong to the discarded
                // ticket. The given subject is put back, so the fields stand as they did at first
                // opening.
                uploads.removeAll();
                attempts.set(NO_ATTEMPTS);
                store.set({ ...NOTHING, subject: given });
                form.current?.querySelector('input')?.focus();
              }}
            >
              {translate('Start afresh')}
            </button>
          </p>
        )}
        {client && (
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={linksClient}
              onChange={({ target }) => setLinksClient(target.checked)}
            />
            <span>
              {translate('Link it to {name}', { name: client.name })}
              <small>
                {translate(
                  'The client in Halvo CRM you were looking at. Untick it for a ticket about something else.',
                )}
              </small>
            </span>
          </label>
        )}
        <ErrorNotice error={creating.error} />
        <TextField
          autoFocus
          required
          dir="auto"
          label={translate('Subject')}
          hint={translate(
            'What needs doing, in a few words. For example: “Invoice PDF shows the wrong date”.',
          )}
          maxLength={TICKET_LIMITS.subject}
          readOnly={isBusy}
          value={subject}
          onChange={({ target }) => change({ subject: target.value })}
        />
        <WriteBox
          box={box}
          optional
          label={translate('Details')}
          hint={translate(
            'Who called, what happened, steps to see it, what was expected. Talk instead of typing, attach screenshots or files. Your team discusses it under the ticket.',
          )}
          rows={6}
          maxLength={TICKET_LIMITS.details}
          readOnly={isBusy}
          value={details}
          onChange={(typed) => change({ details: typed })}
          kept={{
            place: store,
            // Spoken words can arrive after more was typed. They are added to what the store holds
            // by then, as the details of this render may be out of date.
            addLate: (spoken) => change({ details: withSpoken(store.get().details, spoken) }),
          }}
          uploads={{
            button: <AttachButton {...{ uploads, box }} size="sm" />,
            tray: <UploadTray uploads={uploads} naming={() => ({ where: 'chat', subject, text: details })} />,
            onPaste: pasteFilesHandler(uploads.add),
            add: uploads.add,
          }}
        />
        <AssigneeSelect me={me} value={assigneeId} onChange={(id) => change({ assigneeId: id })} />
        <div className={panel.two}>
          <Select
            label={translate('Priority')}
            value={priority}
            onChange={({ target }) => change({ priority: target.value as Priority })}
          >
            {PRIORITIES.map((value) => (
              <option key={value} value={value}>
                {translate(PRIORITY_LABELS[value])}
              </option>
            ))}
          </Select>
          <CategorySelect value={categoryId} onChange={(id) => change({ categoryId: id })} />
        </div>
      </form>
    </Drawer>
  );
}

/**
 * Null stands for no choice. A select knows only strings, so both pickers show null as the empty
 * option and turn an empty value back into null.
 */
type ChoiceProps = { value: string | null; onChange: (id: string | null) => void };

/**
 * Guests are not offered. Until the people are loaded, “Nobody yet” is the one option.
 */
function AssigneeSelect({ me, value, onChange }: ChoiceProps & { me: string }) {
  const people = usePeople().data?.filter(({ guest }) => !guest) ?? [];
  return (
    <Select
      label={translate('Give it to')}
      value={value ?? ''}
      onChange={({ target }) => onChange(target.value || null)}
    >
      <option value="">{translate('Nobody yet')}</option>
      {people.map(({ membershipId, name }) => (
        <option key={membershipId} value={membershipId}>
          {membershipId === me ? translate('{name} (you)', { name }) : name}
        </option>
      ))}
    </Select>
  );
}

/**
 * Offers “None” alone until the categories are loaded.
 */
function CategorySelect({ value, onChange }: ChoiceProps) {
  const categories = useCategories().data ?? [];
  return (
    <Select
      label={translate('Category')}
      value={value ?? ''}
      onChange={({ target }) => onChange(target.value || null)}
    >
      <option value="">{translate('None')}</option>
      {categories.map(({ id, name }) => (
        <option key={id} value={id}>
          {name}
        </option>
      ))}
    </Select>
  );
}
