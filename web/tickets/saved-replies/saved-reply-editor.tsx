/*
 * Writes a new saved reply or changes an existing one in a drawer. The form shows three layers,
 * the first present one winning for each field: what was typed, the newest reply from the query,
 * the reply handed in as a prop. Typing goes into a store outside the component, so closing the
 * drawer keeps it, while Cancel and a finished save empty it. Saving changes the reply if the list
 * still has it and otherwise adds one.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useId } from 'react';
import type { SavedReply } from '#shared/records/tickets.ts';
import { SAVED_REPLY_LIMITS } from '#shared/vocabulary/saved-replies.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { keptAttempts, NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { TheirWords } from '../reply/their-words.tsx';
import { addReply, changeReply, QUERIES, type ReplyKind } from './queries.ts';

type EditorProps = {
  kind: ReplyKind;
  /** Missing for a new one. */
  reply?: SavedReply;
  onClose: () => void;
};

/**
 * The draft, with name and text tracked apart: if only the text was typed, a colleague's new name
 * still shows and is what gets saved.
 */
type Typed = {
  /** Null for what one leaves as it is: that stays what colleagues make of it. */
  name: string | null;
  text: string | null;
  /** The text when the change began. */
  basis: string;
};
const NOTHING: Typed = { name: null, text: null, basis: '' };

export function SavedReplyEditor({ kind, reply, onClose }: EditorProps) {
  const writer = useMe().me.membership?.id;
  // A click beside the sheet closes it; what was typed is there again when it opens.
  const place = `saved-reply.${writer}.${reply?.id ?? kind}`;
  const store = unsentStore(place, NOTHING);
  // Kept under the same place as the draft, so a new team reply, a new own reply and each existing
  // reply have separate ones.
  const attempts = keptAttempts(place);
  const typed = useStore(store);
  // Colleagues change and delete the team's replies, too.
  const { data: replies } = useQuery(QUERIES[kind]);
  // Once the list has loaded it decides: a deleted reply gives undefined here. Until then the prop
  // stands in.
  const newest = replies ? replies.find(({ id }) => id === reply?.id) : reply;
  // A reply deleted by a colleague still fills the form from the prop.
  const saved = newest ?? reply;
  const name = typed.name ?? saved?.name ?? '';
  const text = typed.text ?? saved?.text ?? '';
  // Example: the change began at "Hi" and a colleague saved "Hello". With "Hi there" typed this is
  // true; with "Hello" typed it is false, as both texts agree and nothing would be lost.
  const isOverwriting =
    typed.text !== null && newest !== undefined && newest.text !== typed.basis && newest.text !== text;
  const toast = useToast();
  const formId = useId();
  const isWritten = name.trim() !== '' && text.trim() !== '';
  const saving = useMutation({
    mutationFn: () => {
      const written = { name: name.trim(), text };
      // Tests newest, not the prop: a reply deleted meanwhile has no id left to change, so its
      // words are added as a new one.
      if (newest) return changeReply(kind, written, newest.id);
      return sendOnce(attempts, written, (added) => addReply(kind, added));
    },
    onMutate: store.get,
    // The third argument is what onMutate returned, the draft as it stood when saving began. The
    // comparison is by reference, since each keystroke stores a new object.
    onSuccess: (_, __, submitted) => {
      toast(translate('Saved'));
      // Whoever closed it and came back may have written on.
      if (store.get() !== submitted) return;
      store.set(NOTHING);
      onClose();
    },
  });
  // Unlike a plain close, this drops the draft and the kept attempts, so the next opening starts
  // from the saved reply.
  function cancel() {
    store.set(NOTHING);
    attempts.set(NO_ATTEMPTS);
    onClose();
  }
  return (
    <Drawer
      open
      onClose={onClose}
      title={titleOf(kind, reply !== undefined)}
      footer={
        <>
          <Button type="submit" form={formId} busy={saving.isPending} disabled={!isWritten}>
            {translate('Save')}
          </Button>
          <Button variant="secondary" onClick={cancel}>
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
          event.preventDefault();
          // Save sits in the footer outside the form and reaches it through formId. The check here
          // also stops a second submit while one runs.
          if (isWritten && !saving.isPending) saving.mutate();
        }}
      >
        <ErrorNotice error={saving.error} />
        {isOverwriting && (
          <TheirWords
            about={translate('This reply was changed meanwhile. Saving yours replaces it:')}
            text={newest.text}
          />
        )}
        {kind === 'own' && (
          <Notice kind="info">
            {translate('Only you see this one. It shows in your quick replies when a message matches it.')}
          </Notice>
        )}
        <TextField
          autoFocus
          label={translate('Name')}
          placeholder={translate('e.g. Documents received')}
          maxLength={SAVED_REPLY_LIMITS.name}
          value={name}
          readOnly={saving.isPending}
          onChange={({ target }) => store.set({ ...typed, name: target.value })}
        />
        <TextArea
          dir="auto"
          label={translate('Text')}
          rows={8}
          maxLength={SAVED_REPLY_LIMITS.text}
          value={text}
          readOnly={saving.isPending}
          onChange={({ target }) =>
            store.set({ ...typed, text: target.value, basis: typed.text === null ? text : typed.basis })
          }
        />
      </form>
    </Drawer>
  );
}

function titleOf(kind: ReplyKind, isThere: boolean): string {
  if (kind === 'team') return isThere ? translate('Edit saved reply') : translate('New saved reply');
  return isThere ? translate('Edit your saved reply') : translate('New saved reply, only for you');
}
