/*
 * Makes a channel from a form sheet and then opens it. The typed values live in an unsent-form
 * store under the key 'new-channel', not in the component's own state. When the request succeeds,
 * the sheet is cleared and closed only if the store still holds what was submitted, and the new
 * channel is opened only if the person is still in the same place.
 */
import { useMutation } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import { channelSlug } from '#shared/vocabulary/chat.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { ChannelNameField, VisibilityChoice } from './channel-fields.tsx';
import { makeChannel } from './queries.ts';

const NOTHING = { name: '', description: '', isPrivate: false };

export function NewChannelDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate();
  const { form, change, clear, store } = useUnsentForm('new-channel', NOTHING);
  const { name, description, isPrivate } = form;
  // Serves both cancelling and success. Clearing belongs with closing, or the old text would be
  // waiting in the next new channel.
  const leave = () => {
    clear();
    onClose();
  };
  const making = useMutation({
    mutationFn: () => makeChannel({ name, description, private: isPrivate }),
    // Runs before the request goes out, and its result reaches onSuccess as the third argument.
    // Both the form object and the place have to be noted now, because either may have changed
    // when the answer arrives.
    onMutate: () => ({ submitted: store.get(), isStillHere: notePlace() }),
    onSuccess: ({ id }, _, { submitted, isStillHere }) => {
      // Whoever went elsewhere and came back may have begun another one by then.
      if (store.get() !== submitted) return;
      // After the check above, since clearing would otherwise wipe a newer draft.
      leave();
      if (isStillHere()) void navigate(`/app/chat/${id}`);
    },
  });
  return (
    <FormSheet
      title={translate('New channel')}
      verb={translate('Make channel')}
      isWhole={channelSlug(name) !== ''}
      sending={making}
      lost={description.trim() !== '' && translate('What you chose or typed here is not saved yet.')}
      isKept
      onClose={leave}
    >
      <ChannelNameField
        value={name}
        onChange={(typed) => change({ name: typed })}
        placeholder={translate('e.g. tax-season')}
        autoFocus
      />
      <TextArea
        label={translate('What belongs here')}
        optional
        hint={translate('One or two sentences, so new people know what to post here.')}
        rows={3}
        maxLength={500}
        value={description}
        onChange={({ target }) => change({ description: target.value })}
      />
      <VisibilityChoice isPrivate={isPrivate} onChange={(chosen) => change({ isPrivate: chosen })} />
    </FormSheet>
  );
}
