/*
 * Edits a channel's name, description, join notes and visibility in a drawer, and sends just what
 * differs from the start. A copy of the conversation, taken at the first render, fills the fields
 * and is also what changesOf compares against. Submitting saves at once, unless the visibility
 * changes: then a confirmation opens, and its button starts the same mutation. Cancelling goes
 * through the question about unsaved text, while a successful save closes directly. Two rights,
 * can.manage and can.rename, decide separately which fields are shown and which are sent.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useId, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { channelSlug } from '#shared/vocabulary/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import controls from '#web/foundation/look/controls.module.css';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog, Drawer } from '#web/foundation/ui/dialogs.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useArchiveForEveryone } from './archive.tsx';
import { ChannelNameField, VisibilityChoice } from './channel-fields.tsx';
import style from './dialogs.module.css';
import { type ChannelChanges, changeChannel } from './queries.ts';

type ChannelEditDialogProps = { conversation: Conversation; onClose: () => void };

export function ChannelEditDialog({ conversation, onClose }: ChannelEditDialogProps) {
  // These follow the current prop, so the buttons and the member count in the confirmation stay up
  // to date, while changesOf goes by the rights in the copy below.
  const { id, can, memberCount } = conversation;
  const toast = useToast();
  const archive = useArchiveForEveryone();
  // The Save button stands in the drawer's footer, outside the form element. This id ties the two
  // together, so that pressing it submits the form.
  const formId = useId();
  // What others change meanwhile does not touch what stands in the fields.
  const [before] = useState(conversation);
  // The inputs need strings, so a null name or description becomes ''. Comparisons with the
  // description must read null the same way, or an untouched field would count as changed.
  const [typed, setTyped] = useState({
    name: before.name ?? '',
    description: before.description ?? '',
    announceJoins: before.announceJoins,
    private: before.private,
  });
  const [isAsking, setAsking] = useState(false);
  // Worked out anew on each render from the raw text, which stays in the field as typed. 'Green
  // Tea' gives 'green-tea', and that form appears in the confirmation and the toast.
  const slug = channelSlug(typed.name);
  // Compared with the start, not with the last click: whoever switches to private and back again
  // is not asked to confirm anything.
  const changesVisibility = can.rename && typed.private !== before.private;
  const saving = useMutation({
    mutationFn: () => changeChannel(id, changesOf(before, typed)),
    onSuccess: () => {
      // Only a change of visibility is announced; other saves just close the drawer.
      if (changesVisibility) {
        toast(
          typed.private
            ? translate('#{name} is now private', { name: slug })
            : translate('#{name} is now open to the whole team', { name: slug }),
        );
      }
      onClose();
    },
    // Takes the confirmation away, so that the error notice in the drawer can be seen. The typed
    // values stay, ready for another attempt.
    onError: () => setAsking(false),
  });
  // Leaving calls onClose, the same as a successful save does, but the save skips this question
  // because nothing is left to lose by then.
  const leaving = useAskToLeave({
    isChanged: typed.description !== (before.description ?? ''),
    text: translate('What you chose or typed here is not saved yet.'),
    onLeave: onClose,
  });
  // Without the right to rename there is no name field and no name is sent, so an empty slug must
  // not block saving the description.
  const canSave = !can.rename || slug !== '';
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // The handler checks for itself and does not rely on the button's state; the pending check
    // keeps a second submit from sending the same changes twice.
    if (!canSave || saving.isPending) return;
    // Nothing is sent yet on this path. The confirmation calls saving.mutate itself and does not
    // come back through submit.
    if (changesVisibility) setAsking(true);
    else saving.mutate();
  };
  return (
    <Drawer
      open
      onClose={leaving.close}
      title={translate('Edit {name}', { name: conversationTitle(before) })}
      footer={
        <>
          <Button type="submit" form={formId} disabled={!canSave} busy={saving.isPending}>
            {translate('Save')}
          </Button>
          <Button variant="secondary" onClick={leaving.close}>
            {translate('Cancel')}
          </Button>
          {can.manage && (
            <Button variant="ghost" className={style.atEnd} onClick={() => archive.ask(conversation)}>
              {translate('Archive channel')}
            </Button>
          )}
        </>
      }
    >
      <ErrorNotice error={saving.error} />
      <form id={formId} onSubmit={submit} className={style.form}>
        {can.rename && (
          <ChannelNameField value={typed.name} onChange={(name) => setTyped({ ...typed, name })} />
        )}
        {can.manage && (
          <>
            <TextArea
              label={translate('What belongs here')}
              hint={translate(
                'Shown at the top of the channel, so a new team member knows what to post here.',
              )}
              rows={3}
              maxLength={500}
              value={typed.description}
              onChange={({ target }) => setTyped({ ...typed, description: target.value })}
            />
            <label className={controls.choice}>
              <input
                type="checkbox"
                checked={typed.announceJoins}
                onChange={({ target }) => setTyped({ ...typed, announceJoins: target.checked })}
              />
              <span>
                {translate('Tell the channel when someone joins')}
                <small>{translate('A short note with a Say hi button. It sends no notifications.')}</small>
              </span>
            </label>
          </>
        )}
        {can.rename ? (
          <VisibilityChoice
            isPrivate={typed.private}
            onChange={(isPrivate) => setTyped({ ...typed, private: isPrivate })}
          />
        ) : (
          <p className={fields.hint}>
            {translate('An Owner or Administrator can change the channel’s name and who can find it.')}
          </p>
        )}
        {can.manage && (
          <Notice kind="info">
            {translate('Archiving keeps every message readable but stops new ones.')}
          </Notice>
        )}
      </form>
      <ConfirmDialog
        open={isAsking}
        title={
          typed.private
            ? translate('Make #{name} private?', { name: slug })
            : translate('Make #{name} open?', { name: slug })
        }
        text={visibilityText(typed.private, memberCount)}
        confirmLabel={typed.private ? translate('Make private') : translate('Make open')}
        busy={saving.isPending}
        onConfirm={() => saving.mutate()}
        onCancel={() => setAsking(false)}
      />
      {archive.dialog}
      {leaving.question}
    </Drawer>
  );
}

/**
 * What stands in the fields: never null, and with the name as typed, not yet as a slug.
 */
type Typed = { name: string; description: string; announceJoins: boolean; private: boolean };

/** Only what the person changed here: colleagues may have written something else into the other fields meanwhile. */
export function changesOf(
  before: Pick<Conversation, 'can' | 'name' | 'description' | 'announceJoins' | 'private'>,
  { name, description, announceJoins, private: isPrivate }: Typed,
): ChannelChanges {
  // Managing covers the description and the join notes; renaming covers the name and the
  // visibility. A difference in a field without its right is dropped silently.
  const { can } = before;
  const slug = channelSlug(name);
  // Spreading false adds nothing, so a field that is unchanged or not permitted is missing
  // altogether. With the right to rename and 'tea' as the old name, 'Tea!' comes to 'tea' and
  // gives {}, while 'Green Tea' gives { name: 'green-tea' }. A description that was emptied is
  // still sent, as ''.
  return {
    ...(can.manage && description !== (before.description ?? '') && { description }),
    ...(can.manage && announceJoins !== before.announceJoins && { announceJoins }),
    ...(can.rename && slug !== before.name && { name: slug }),
    ...(can.rename && isPrivate !== before.private && { private: isPrivate }),
  };
}

/**
 * Explains the consequence in the confirmation. The member count matters only when the channel
 * becomes private, since an open one is for the whole team.
 */
function visibilityText(isPrivate: boolean, n: number): string {
  if (!isPrivate) {
    return translate(
      'Everyone on the team will be able to find it, join it and read every message already in it.',
    );
  }
  return n === 1
    ? translate(
        'Only the 1 person in it will see it and its messages. Others on the team can no longer find or read it.',
      )
    : translate(
        'Only the {n} people in it will see it and its messages. Others on the team can no longer find or read it.',
        { n },
      );
}
