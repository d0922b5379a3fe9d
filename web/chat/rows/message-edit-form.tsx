/*
 * Lets a writer change a message in place and keeps the unsaved words in a store outside the
 * component. What is typed goes into that store, and the textarea reads it back from there,
 * falling back on the message while nothing was typed. Saving sends the text, takes the answer
 * into the loaded messages and then clears the store. If the message is deleted meanwhile,
 * `LeftEdit` reads the same store and offers the words that are left.
 */
import { useMutation } from '@tanstack/react-query';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import compose from '#web/foundation/compose/compose-box.module.css';
import { formatByKey } from '#web/foundation/compose/format-bar.tsx';
import { LeftWords } from '#web/foundation/compose/left-words.tsx';
import { isSendKey } from '#web/foundation/compose/send-key.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { takeMessage } from '../data/loaded-messages.ts';
import { editMessage } from '../data/queries.ts';
import style from './message-edit-form.module.css';

/**
 * Null means that nothing was typed yet. An empty string is different: the writer has cleared the
 * box.
 */
const UNCHANGED: { text: string | null } = { text: null };

/**
 * The form and `LeftEdit` must build the same key to find the same words. For author `ann` and
 * message `m1` it is `edit.ann.m1`; without an author the middle part is empty.
 */
const editStore = ({ id, author }: ChatMessage) =>
  unsentStore(['edit', author?.membershipId, id].join('.'), UNCHANGED);

/** Somebody deleted the message while its writer was changing it. */
export function LeftEdit({ message }: { message: ChatMessage }) {
  const store = editStore(message);
  return <LeftWords text={useStore(store).text ?? ''} onDiscard={() => store.set(UNCHANGED)} />;
}

/** Its writer changes a message where it stands. What they typed waits for them when they leave before saving. */
export function MessageEditForm({ message, onDone }: { message: ChatMessage; onDone: () => void }) {
  const { id, mentions } = message;
  const store = editStore(message);
  // `??` and not `||`, so that a box emptied by hand stays empty and does not fill up again with
  // the old text.
  const text = useStore(store).text ?? message.text;
  const box = useRef<HTMLTextAreaElement>(null);
  // Runs once, when the form appears, and puts the cursor behind the last letter.
  useEffect(() => {
    const field = box.current;
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  }, []);

  // Both saving and cancelling end here. Without clearing the store, the next edit would start
  // from the old words.
  function finish() {
    store.set(UNCHANGED);
    onDone();
  }
  const saving = useMutation({
    // The ids of the mentions are worked out from the current text at the moment of sending.
    mutationFn: () =>
      editMessage(
        id,
        text.trim(),
        taggedIn(text, mentions).map(({ membershipId }) => membershipId),
      ),
    // The edited message goes in before the form closes, so that the row has the new text when it
    // shows it again. After an error neither happens: the form stays open with the words in it.
    onSuccess: (edited) => {
      takeMessage(edited);
      finish();
    },
  });
  // The send key comes here without passing the Save button, so the checks for empty text and a
  // running save are repeated.
  function save() {
    if (text.trim() !== '' && !saving.isPending) saving.mutate();
  }
  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
    // Formatting keys go first; when `formatByKey` has dealt with the key, nothing else may act on
    // it.
    if (formatByKey(event)) return;
    // While an input method is composing, Escape belongs to it and must not throw the edit away.
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) finish();
    else if (isSendKey(event)) save();
    else return;
    // Only keys used here get this far. Stopping them keeps Escape from also reaching handlers of
    // the elements around the form.
    event.preventDefault();
    event.stopPropagation();
  }
  return (
    <form
      className={style.form}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form and load the page anew.
        event.preventDefault();
        save();
      }}
    >
      <div className={classes(compose.box, style.box)}>
        <textarea
          ref={box}
          rows={2}
          aria-label={translate('Edit message')}
          maxLength={MESSAGE_TEXT_LIMIT}
          readOnly={saving.isPending}
          value={text}
          onChange={({ target }) => store.set({ text: target.value })}
          onKeyDown={onKeyDown}
        />
      </div>
      {/* It leaves the focus where somebody writes. */}
      {saving.error && <Notice kind="error">{errorText(saving.error)}</Notice>}
      <footer>
        <Button type="submit" size="sm" busy={saving.isPending} disabled={text.trim() === ''}>
          {translate('Save')}
        </Button>
        <Button variant="ghost" size="sm" disabled={saving.isPending} onClick={finish}>
          {translate('Cancel')}
        </Button>
      </footer>
    </form>
  );
}
