/*
 * Shows the drawer in which a ticket is shared to a channel or direct conversation, with an
 * optional note. The place and the note live in a store keyed by sharer and ticket, not in
 * component state, so they outlast the dialog. Submitting goes through `sendOnce` with the
 * attempts kept under the same key. A success empties the store and closes the drawer, unless the
 * store changed after sending. Closing the drawer keeps what was typed, while Cancel throws it
 * away.
 */
import { useMutation } from '@tanstack/react-query';
import { useId } from 'react';
import type { ChatSidebar } from '#shared/records/chat.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { keptAttempts, NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select, TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { shareTicket } from '../queries.ts';

const NOTE_MAX = 2000;
/**
 * Serves as the store's starting value and as what it is reset to.
 */
const NOTHING = { place: '', note: '' };

type ShareTicketDialogProps = { ticket: Pick<Ticket, 'id' | 'number'>; onClose: () => void };

export function ShareTicketDialog({ ticket: { id, number }, onClose }: ShareTicketDialogProps) {
  // Part of the key, so two members using the same device do not find each other's notes.
  const sharer = useMe().me.membership?.id;
  // A click beside the sheet closes it; what was typed is there again when it opens.
  const keptAs = `share.${sharer}.${id}`;
  const store = unsentStore(keptAs, NOTHING);
  const attempts = keptAttempts(keptAs);
  const { place, note } = useStore(store);
  const side = useChatSidebar().data;
  const toast = useToast();
  const formId = useId();
  const sharing = useMutation({
    // The place is taken out again because `shareTicket` wants it as its own argument; the rest is
    // passed on together. The note is trimmed for sending only, and the store keeps it as typed.
    mutationFn: () =>
      sendOnce(attempts, { place, ticketId: id, text: note.trim() }, ({ place: chosen, ...shared }) =>
        shareTicket(chosen, shared),
      ),
    onMutate: store.get,
    // Returns the draft as it stands at sending, which `onSuccess` receives as `submitted`. The
    // two are compared by identity: `change` makes a new object at each edit, so even a letter
    // typed and deleted again counts as writing on, and the draft then stays.
    onSuccess: (_, __, submitted) => {
      toast(translate('Shared. It stays up to date as the ticket changes.'));
      // Whoever closed it and came back may have written on.
      if (store.get() !== submitted) return;
      store.set(NOTHING);
      onClose();
    },
  });
  // Merges into the latest stored value, so changing the place leaves the note alone and the other
  // way round.
  const change = (changed: Partial<typeof NOTHING>) => store.set((typed) => ({ ...typed, ...changed }));
  // Empty until the sidebar's data is there, which also keeps the Share button disabled.
  const places = side ? placesIn(side) : [];
  // A kept place may have gone from the list or no longer allow posting. The select then falls
  // back to its empty option and nothing can be sent until another place is chosen.
  const isChosen = places.some((conversation) => conversation.id === place);
  function cancel() {
    store.set(NOTHING);
    // The attempts belong to the discarded draft, so they go with it.
    attempts.set(NO_ATTEMPTS);
    onClose();
  }
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Share #{number} to a channel', { number })}
      footer={
        <>
          <Button type="submit" form={formId} busy={sharing.isPending} disabled={!isChosen}>
            {translate('Share')}
          </Button>
          <Button variant="secondary" disabled={sharing.isPending} onClick={cancel}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={panel.column}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          // Repeats the button's conditions, as a form can also be submitted without a click on
          // it.
          if (isChosen && !sharing.isPending) sharing.mutate();
        }}
      >
        <ErrorNotice error={sharing.error} />
        <p className={text.soft}>
          {translate(
            'The channel gets a card with the subject, status, person and priority, kept current. Opening it shows this ticket’s team discussion, the same one as here. People who cannot see tickets see no details.',
          )}
        </p>
        <Select
          autoFocus
          label={translate('Where')}
          disabled={sharing.isPending}
          value={isChosen ? place : ''}
          onChange={({ target }) => change({ place: target.value })}
        >
          <option value="">{translate('Choose a channel or conversation…')}</option>
          {places.map((conversation) => (
            <option key={conversation.id} value={conversation.id}>
              {conversationTitle(conversation)}
            </option>
          ))}
        </Select>
        <TextArea
          optional
          dir="auto"
          rows={3}
          label={translate('Add a note')}
          placeholder={translate('e.g. Has anyone seen this before?')}
          maxLength={NOTE_MAX}
          readOnly={sharing.isPending}
          value={note}
          onChange={({ target }) => change({ note: target.value })}
        />
      </form>
    </Drawer>
  );
}

/** Where the person may write, channels first. */
const placesIn = ({ channels, direct }: ChatSidebar) =>
  [...channels, ...direct].filter(({ can }) => can.post);
