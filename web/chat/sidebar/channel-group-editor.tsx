/*
 * Makes a new channel group or edits an existing one in a drawer, with a name field and a list of
 * channels to tick. Edits are kept through useUnsentForm and laid over the group as it was when
 * the drawer opened, so a field nobody touched falls back to its old value. Saving and deleting
 * are separate mutations that both end by clearing those edits and closing. The ticked ids live in
 * the editor; the channel list below gets them and hands back a whole new list on each change.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useId, useState } from 'react';
import type { ChannelGroup, ChatSidebar, Conversation } from '#shared/records/chat.ts';
import { ConversationIcon } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import dialog from '../channels/dialogs.module.css';
import { TickAll } from '../channels/tick-all.tsx';
import { changeGroup, deleteGroup, fillGroup, makeGroup } from './queries.ts';

const LONGEST_NAME = 60;
/** Fewer channels are found without a search. */
const SEARCH_AFTER = 8;

type ChannelGroupEditorProps = {
  side: ChatSidebar;
  /** None for a new one, which starts with the channels of `preset`. */
  group?: ChannelGroup;
  /**
   * Ids of channels that are ticked from the start in a new group; an existing group's own
   * channels come before it.
   */
  preset?: readonly string[];
  onClose: () => void;
};

/**
 * A field that is missing here means that the person has not touched it, which is what lets the
 * editor fall back to the group or the preset. It stands outside the component, so each render
 * passes the same object.
 */
const UNCHANGED: { name?: string; ticked?: readonly string[] } = {};

export function ChannelGroupEditor({ side, group, preset, onClose }: ChannelGroupEditorProps) {
  const toast = useToast();
  const formId = useId();
  // What another window changes meanwhile does not touch what stands here.
  const [before] = useState(group);
  // Separate drafts need separate keys. A group with id g1 gets channel-group.g1, a new one with
  // the preset a and b gets channel-group.new.a.b, and a new one without a preset gets
  // channel-group.new.
  const place = `channel-group.${before?.id ?? ['new', ...(preset ?? [])].join('.')}`;
  const { form: edits, change, clear, sendOnce, wasWritten } = useUnsentForm(place, UNCHANGED);
  // Defaults step in only for undefined. A name that somebody has emptied stays an empty string
  // and does not jump back to the old one, and likewise an emptied list of ticks stays empty.
  const { name = before?.name ?? '', ticked = before?.conversationIds ?? preset ?? [] } = edits;
  // Used after saving, after deleting and by Cancel: the edits are dropped first, then the drawer
  // closes. The drawer's own onClose does not come through here and so does not call clear.
  const leave = () => {
    clear();
    onClose();
  };
  // An existing group goes through saveGroup, which may take two requests. A new one is made in a
  // single request with name and channels together, handed to sendOnce along with makeGroup.
  const saving = useMutation({
    mutationFn: () =>
      before ? saveGroup(before, name, ticked) : sendOnce({ name, conversationIds: ticked }, makeGroup),
    onSuccess: (saved) => {
      toast(
        before
          ? translate('{name} saved', { name: saved.name })
          : translate('{name} made', { name: saved.name }),
      );
      leave();
    },
  });
  const deleting = useMutation({
    mutationFn: deleteGroup,
    // The name in the toast is the one from when the drawer opened, not what may have been typed
    // since.
    onSuccess: () => {
      toast(deletedText(before?.name ?? ''));
      leave();
    },
  });
  // Those that the person has left keep their place in the group, unseen.
  const n = side.channels.filter(({ id }) => ticked.includes(id)).length;
  // Either mutation blocks both buttons, so a group cannot be saved while it is being deleted, or
  // the other way round.
  const isBusy = saving.isPending || deleting.isPending;
  // A name of spaces alone counts as empty.
  const canSave = name.trim() !== '' && !isBusy;
  const submit = (event: SubmitEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (canSave) saving.mutate();
  };
  return (
    <Drawer
      open
      onClose={onClose}
      title={before ? translate('Edit {name}', { name: before.name }) : translate('New group')}
      footer={
        <>
          <Button type="submit" form={formId} disabled={!canSave} busy={saving.isPending}>
            {before ? translate('Save') : makeLabel(n)}
          </Button>
          <Button variant="secondary" onClick={leave}>
            {translate('Cancel')}
          </Button>
          {before && (
            <Button
              variant="ghost"
              className={dialog.atEnd}
              disabled={isBusy}
              busy={deleting.isPending}
              onClick={() => deleting.mutate(before.id)}
            >
              {translate('Delete group')}
            </Button>
          )}
        </>
      }
    >
      <ErrorNotice error={saving.error ?? deleting.error} />
      <form id={formId} onSubmit={submit} className={dialog.form}>
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <TextField
          dir="auto"
          label={translate('Group name')}
          hint={translate('Only you see your groups. Channels stay the same for everyone.')}
          placeholder={translate('e.g. Harbour Bakery')}
          maxLength={LONGEST_NAME}
          autoComplete="off"
          autoFocus
          value={name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <fieldset className={fields.field}>
          <legend className={fields.counted}>
            {translate('Channels in this group')}
            <span role="status">{translate('{n} selected', { n })}</span>
          </legend>
          <Channels
            side={side}
            groupId={before?.id}
            ticked={ticked}
            onTick={(chosen) => change({ ticked: chosen })}
          />
        </fieldset>
      </form>
    </Drawer>
  );
}

/**
 * Renames only if the trimmed name differs: with Tea as the old name, typing Tea and a space sends
 * no rename. The rename is awaited first, so if it fails the channels are not sent. The group that
 * comes back is the answer to the second request, and the toast takes its name from there.
 */
async function saveGroup(
  before: ChannelGroup,
  name: string,
  conversationIds: readonly string[],
): Promise<ChannelGroup> {
  if (name.trim() !== before.name) await changeGroup(before.id, { name });
  return fillGroup(before.id, conversationIds);
}

/**
 * Shown when the deletion has succeeded; the group's channels are not deleted with it.
 */
const deletedText = (name: string): string =>
  translate('{name} deleted. Its channels are under Channels again.', { name });

/**
 * One channel has its own sentence, as the plural would not fit: 0 gives the bare label, 1 the
 * singular, 3 the one with the number.
 */
function makeLabel(n: number): string {
  if (n === 0) return translate('Make group');
  return n === 1 ? translate('Make group with 1 channel') : translate('Make group with {n} channels', { n });
}

type ChannelsProps = {
  side: ChatSidebar;
  /**
   * Undefined while the group is new and has no id yet.
   */
  groupId: string | undefined;
  ticked: readonly string[];
  /**
   * Gets the complete new list of ids, not just the one that changed.
   */
  onTick: (ticked: readonly string[]) => void;
};

/**
 * Filters the channels by title and works out for each whether it is ticked and whether another
 * group holds it. The search narrows only what is shown: ticks on channels that it hides stay in
 * the list.
 */
function Channels({ side, groupId, ticked, onTick }: ChannelsProps) {
  const { channels, groups = [] } = side;
  const [typed, setTyped] = useState('');
  // Spaces around the word and capitals do not matter, so Tea with a space before it finds Team.
  // An empty query is contained in every title and shows all channels.
  const query = typed.trim().toLowerCase();
  const found = channels.filter(({ title }) => title.toLowerCase().includes(query));
  if (channels.length === 0) {
    return <p>{translate('Join or make a channel first; then it can go in a group.')}</p>;
  }
  return (
    <>
      {channels.length > SEARCH_AFTER && (
        <input
          type="search"
          className={fields.control}
          aria-label={translate('Find a channel')}
          placeholder={translate('Find a channel')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          // It would make the group while somebody still looks for its channels.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      )}
      <TickAll shown={found.map(({ id }) => id)} isSearching={query !== ''} ticked={ticked} onTick={onTick} />
      <div className={controls.choices}>
        {found.map((channel) => {
          const { id } = channel;
          // Ticking appends the id at the end and unticking filters it out, each time into a new
          // array. From a and b, unticking a leaves b; ticking it again gives b, a.
          const isTicked = ticked.includes(id);
          // The group being edited is skipped, so its own channels carry no note. For a new group
          // the id is undefined and every group counts as another one.
          const other = groups.find((group) => group.id !== groupId && group.conversationIds.includes(id));
          return (
            <ChannelChoice
              key={id}
              channel={channel}
              isTicked={isTicked}
              otherGroup={other?.name}
              onToggle={() => onTick(isTicked ? ticked.filter((one) => one !== id) : [...ticked, id])}
            />
          );
        })}
      </div>
      {found.length === 0 && <p className={fields.hint}>{translate('No channel called that.')}</p>}
    </>
  );
}

type ChannelChoiceProps = {
  channel: Conversation;
  isTicked: boolean;
  /**
   * Name of another group that has this channel, or undefined if there is none.
   */
  otherGroup: string | undefined;
  onToggle: () => void;
};

/**
 * The label wraps the checkbox, so a press anywhere on the row toggles it. The note about the
 * other group depends on the tick: ticked, it says that the channel moves here; unticked, only
 * where it is now.
 */
function ChannelChoice({ channel, isTicked, otherGroup: group, onToggle }: ChannelChoiceProps) {
  return (
    <label className={classes(controls.choice, isTicked && dialog.ticked)}>
      <input type="checkbox" checked={isTicked} onChange={onToggle} />
      <ConversationIcon conversation={channel} />
      <span className={dialog.name}>
        <span dir="auto" className={text.clip} title={channel.title}>
          {channel.title}
        </span>
        {group !== undefined && (
          <small className={text.clip}>
            {isTicked ? translate('Moves here from {group}', { group }) : translate('In {group}', { group })}
          </small>
        )}
      </span>
    </label>
  );
}
