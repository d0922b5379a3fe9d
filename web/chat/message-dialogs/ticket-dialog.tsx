/*
 * Shows a drawer with a form that makes a ticket from a chat message. The message proposes the
 * subject and the assignee, and the form is kept under the message's id by `useUnsentForm`.
 * Submitting hands the form as it stands to the mutation, which makes the ticket and offers a link
 * to it in a toast. The kept form is cleared and the drawer closed only if nothing was changed in
 * the meantime. After a failure the form stays, with the error above it.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useId } from 'react';
import { useNavigate } from 'react-router';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import { PRIORITIES, PRIORITY_LABELS, type Priority, TICKET_LIMITS } from '#shared/vocabulary/tickets.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import dialog from '../channels/dialogs.module.css';
import { makeTicket } from '../data/queries.ts';
import style from './message-dialogs.module.css';

/**
 * Counted as `slice` counts, in UTF-16 units; an emoji often takes two.
 */
const PROPOSED_SUBJECT = 120;

/**
 * `assignee` is a membership id, or empty for nobody.
 */
type TicketForm = { subject: string; assignee: string; priority: Priority };

type TicketFromMessageDialogProps = {
  message: ChatMessage;
  /**
   * Decides about the warning alone: it is shown for whatever is not a channel, and for a private
   * channel.
   */
  conversation: Pick<Conversation, 'kind' | 'private'>;
  onClose: () => void;
};

export function TicketFromMessageDialog({ message, conversation, onClose }: TicketFromMessageDialogProps) {
  const { id, text, author } = message;
  const toast = useToast();
  const navigate = useNavigate();
  // Ties the submit button to the form, since the button stands in the drawer's footer, outside
  // the form element.
  const formId = useId();
  const { data: people = [] } = usePeople();
  // The cut may go through the middle of an emoji, say one at places 119 and 120 counted from 0.
  // `toWellFormed` turns the half that is left into a replacement character, so the subject stays
  // valid Unicode.
  const { form, change, clear, store, wasWritten } = useUnsentForm<TicketForm>(`message-ticket.${id}`, {
    subject: firstLine(text).slice(0, PROPOSED_SUBJECT).toWellFormed(),
    assignee: author?.membershipId ?? '',
    priority: 'normal',
  });
  const { subject, assignee, priority } = form;
  // Guests see no tickets, and some have left the team since they wrote.
  const team = people.filter(({ guest }) => !guest);
  // False while the people are still loading, and for a writer who is a guest or has left. The
  // field then shows "Nobody yet" and null is sent, but the form keeps the id, so the proposal
  // takes effect once the people are there.
  const isThere = team.some(({ membershipId }) => membershipId === assignee);
  const making = useMutation({
    mutationFn: (submitted: TicketForm) =>
      makeTicket(id, {
        subject: submitted.subject.trim(),
        assigneeMembershipId: isThere ? assignee : null,
        priority,
      }),
    // Callbacks given to `useMutation` itself run even when the drawer has been closed meanwhile.
    // The toast is therefore shown in any case, as the ticket exists; what happens to the form is
    // decided separately.
    onSuccess: ({ ticket }, submitted) => {
      toast(translate('Ticket #{number} made', { number: ticket.number }), 'ok', {
        label: translate('Open'),
        onClick: () => void navigate(`/app/tickets/${ticket.id}`),
      });
      // Its writer may have closed it, and come back and written on.
      if (store.get() !== submitted) return;
      // Reached only if the store still holds the very object that was submitted. Otherwise the
      // newer words would be wiped out here.
      clear();
      onClose();
    },
  });
  // A subject of blanks does not count. The check for a pending request keeps a second submit from
  // making a second ticket.
  const canMake = subject.trim() !== '' && !making.isPending;
  const submit = (event: SubmitEvent) => {
    // Without this the browser would send the form itself and load a new page.
    event.preventDefault();
    if (canMake) making.mutate(form);
  };
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Create a ticket from this message')}
      footer={
        <>
          <Button type="submit" form={formId} disabled={!canMake} busy={making.isPending}>
            {translate('Create ticket')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={making.error} />
      {text && (
        <blockquote className={style.preview}>
          <ChatText text={text} mentions={message.mentions} />
        </blockquote>
      )}
      <p className={style.hint}>
        {translate(
          'An internal ticket: it has no customer and nothing is emailed. Its discussion starts with this message and links back here.',
        )}
      </p>
      {(conversation.kind !== 'channel' || conversation.private) && (
        <Notice kind="warn">
          {translate(
            'This message is from a private conversation. Its text will be visible to everyone who can see tickets.',
          )}
        </Notice>
      )}
      <form id={formId} onSubmit={submit} className={dialog.form}>
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <TextField
          dir="auto"
          label={translate('Subject')}
          maxLength={TICKET_LIMITS.subject}
          autoComplete="off"
          autoFocus
          ref={wasWritten ? undefined : selectFromEnd}
          value={subject}
          onChange={({ target }) => change({ subject: target.value })}
        />
        <Select
          label={translate('Give it to')}
          value={isThere ? assignee : ''}
          onChange={({ target }) => change({ assignee: target.value })}
        >
          <option value="">{translate('Nobody yet')}</option>
          {team.map(({ membershipId, name }) => (
            <option key={membershipId} value={membershipId}>
              {name}
            </option>
          ))}
        </Select>
        <Select
          label={translate('Priority')}
          value={priority}
          onChange={({ target }) => change({ priority: target.value as Priority })}
        >
          {PRIORITIES.map((one) => (
            <option key={one} value={one}>
              {translate(PRIORITY_LABELS[one])}
            </option>
          ))}
        </Select>
      </form>
    </Drawer>
  );
}

/** What is typed takes the place of the proposed words, of which the first ones are in sight. */
function selectFromEnd(field: HTMLInputElement | null): void {
  // Given as a ref, it runs when the field appears, and gets null when the field goes. It has to
  // stay a function outside the component: one made at each drawing would be called again each
  // time and select the text while somebody types. Words from an earlier visit are not selected,
  // as no ref is given then.
  field?.setSelectionRange(0, field.value.length, 'backward');
  field?.scrollTo({ left: 0 });
}

/**
 * Trimming comes first, so empty lines at the top are skipped: "\n\nHello\nbye" gives "Hello".
 * Text of nothing but blanks gives an empty subject, which cannot be submitted until something is
 * typed.
 */
const firstLine = (text: string): string => text.trim().split('\n', 1)[0] ?? '';
