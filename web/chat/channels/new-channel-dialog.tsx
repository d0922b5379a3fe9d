import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useId } from 'react';
import { useNavigate } from 'react-router';
import { channelSlug } from '#shared/vocabulary/chat.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { ChannelNameField, VisibilityChoice } from './channel-fields.tsx';
import style from './dialogs.module.css';
import { makeChannel } from './queries.ts';

const NOTHING = { name: '', description: '', isPrivate: false };

export function NewChannelDialog({ onClose }: { onClose: () => void }) {
  const navigate = useNavigate();
  const formId = useId();
  const { form, change, clear } = useUnsentForm('new-channel', NOTHING);
  const { name, description, isPrivate } = form;
  const leave = () => {
    clear();
    onClose();
  };
  const making = useMutation({
    mutationFn: makeChannel,
    onSuccess: ({ id }) => {
      leave();
      void navigate(`/app/chat/${id}`);
    },
  });
  const canMake = channelSlug(name) !== '' && !making.isPending;
  const leaving = useAskToLeave({
    isChanged: description.trim() !== '',
    text: translate('What you chose or typed here is not saved yet.'),
    onLeave: leave,
    isKept: true,
  });
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    if (canMake) making.mutate({ name, description, private: isPrivate });
  };
  return (
    <Drawer
      open
      onClose={leaving.close}
      title={translate('New channel')}
      footer={
        <>
          <Button type="submit" form={formId} disabled={!canMake} busy={making.isPending}>
            {translate('Make channel')}
          </Button>
          <Button variant="secondary" onClick={leaving.close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={making.error} />
      <form id={formId} onSubmit={submit} className={style.form}>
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
      </form>
      {leaving.question}
    </Drawer>
  );
}
