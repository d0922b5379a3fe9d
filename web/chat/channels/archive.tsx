/*
 * Asks before it archives channels for the whole team, and can bring them back, also by an undo in
 * the message that follows. A caller's ask opens the question, and confirming it starts the one
 * mutation that serves both directions. From the question the person can go over to choosing
 * several channels, which leads back to the same question. The caller has to render the dialog it
 * gets, or nothing can be confirmed.
 */
import { useMutation } from '@tanstack/react-query';
import { type ReactNode, useCallback, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { askNavigate } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { changeChannel } from './queries.ts';

type Channels = readonly Conversation[];
/**
 * With archived true the channels are put away, with false they are brought back.
 */
type Change = { channels: Channels; archived: boolean };

export type ArchiveForEveryone = {
  ask: (conversation: Conversation) => void;
  restore: (conversation: Conversation) => void;
  /** The question, to be rendered beside the list. */
  dialog: ReactNode;
  /** While several channels are being chosen. */
  picking: {
    ids: readonly string[];
    toggle: (conversation: Conversation) => void;
    done: () => void;
    archive: () => void;
  } | null;
};

/**
 * Archives channels for the whole team, and brings them back. With `several`, which finds a channel by its id, more of
 * them can be chosen.
 */
export function useArchiveForEveryone(
  several?: (channelId: string) => Conversation | undefined,
): ArchiveForEveryone {
  const toast = useToast();
  // The question is open exactly while this is not null.
  const [asked, setAsked] = useState<Channels | null>(null);
  // Null means that nobody is choosing. An empty list means that choosing goes on with nothing
  // chosen, as after the last channel was unticked.
  const [ids, setIds] = useState<readonly string[] | null>(null);

  const { mutate, isPending } = useMutation({
    mutationFn: ({ channels, archived }: Change) => changeInTurn(channels, archived),
    onSuccess: (_, { channels, archived }) => {
      // Bringing back ends here, so it neither closes a question nor ends a choice that is open
      // meanwhile.
      if (!archived) {
        toast(backText(channels));
        return;
      }
      // Cleared only on success. After a failure the question and the choice are still there for
      // another try.
      setAsked(null);
      setIds(null);
      // Asked only now: the sidebar holds this, and would be drawn anew with each place that somebody opens.
      if (channels.some(({ id }) => location.pathname.startsWith(`/app/chat/${id}`)))
        askNavigate('/app/chat');
      toast(translate('{name} archived for everyone.', { name: nameOf(channels) }), 'ok', {
        label: translate('Undo'),
        // Holds the channels of this very change, so it brings back the right ones even if others
        // are being chosen by then.
        onClick: () => mutate({ channels, archived: false }),
      });
    },
    onError: useFailureToast(),
  });

  // Works from the old state, so quick toggles in a row do not overwrite each other. The first one
  // also begins the choosing, since null is taken as an empty list.
  const toggle = ({ id }: Conversation) =>
    setIds((old) => (old?.includes(id) ? old.filter((other) => other !== id) : [...(old ?? []), id]));
  const [only] = asked ?? [];
  // Offered only for a single channel, when the caller can find channels by id, and not when the
  // question came out of choosing already.
  const canChooseMore = several && only && asked?.length === 1 && !ids;
  return {
    ask: useCallback((conversation) => setAsked([conversation]), []),
    restore: (conversation) => mutate({ channels: [conversation], archived: false }),
    picking: ids && {
      ids,
      toggle,
      done: () => setIds(null),
      archive: () => {
        // Ids that no longer lead to a channel drop out: of three ids with one unknown, two
        // channels are asked about. If none is left, no question opens.
        const channels = ids.flatMap((id) => several?.(id) ?? []);
        if (channels.length > 0) setAsked(channels);
      },
    },
    dialog: (
      <ConfirmDialog
        open={asked !== null}
        title={translate('Archive {name} for everyone?', { name: nameOf(asked ?? []) })}
        text={
          <>
            <p>{archiveText(asked ?? [])}</p>
            {canChooseMore && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() => {
                  // The channel in question becomes the first one chosen, so the person need not
                  // look for it again.
                  setIds([only.id]);
                  setAsked(null);
                }}
              >
                {translate('Choose more channels to archive with it')}
              </Button>
            )}
          </>
        }
        confirmLabel={translate('Archive')}
        danger
        busy={isPending}
        onConfirm={() => asked && mutate({ channels: asked, archived: true })}
        onCancel={() => setAsked(null)}
      />
    ),
  };
}

/**
 * One request at a time, in the given order. The first failure ends it, and channels before it
 * stay changed. An empty list ends the recursion without a request.
 */
async function changeInTurn([channel, ...others]: Channels, archived: boolean): Promise<void> {
  if (!channel) return;
  await changeChannel(channel.id, { archived });
  await changeInTurn(others, archived);
}

/**
 * The closed dialog calls this with an empty list as well, which has to give a text and not fail.
 */
const nameOf = (channels: Channels): string =>
  channels.length === 1 && channels[0]
    ? conversationTitle(channels[0])
    : translate('{n} channels', { n: channels.length });

function backText(channels: Channels): string {
  const name = nameOf(channels);
  return channels.length === 1
    ? translate('{name} is back for everyone.', { name })
    : translate('{name} are back for everyone.', { name });
}

const archiveText = ({ length }: Channels): string =>
  length > 1
    ? translate(
        'They leave the channel list of everyone on the team, not just yours. Nothing is deleted: messages and files are kept, and they can be restored from Team chat, under Archived channels.',
      )
    : translate(
        'It leaves the channel list of everyone on the team, not just yours. Nothing is deleted: messages and files are kept, and it can be restored from Team chat, under Archived channels.',
      );
