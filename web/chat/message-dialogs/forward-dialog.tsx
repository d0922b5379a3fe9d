/*
 * Shows a drawer in which somebody chooses where a message goes, adds a note if they like, and
 * sends it off. The dialog holds the choice and the note, while a hook does the sending and
 * reports how far it is. That hook also writes back to the choice: when a run fails partway, the
 * targets already reached are taken out, so the same button goes on with the rest. During a run
 * the drawer can neither be changed nor closed. A run without a failure ends by closing it.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { partToForward } from '#shared/vocabulary/chat-messages.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { attemptsByName, sendOnce } from '#web/foundation/send-once.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { forwardMessage } from '../data/queries.ts';
import { rememberConversation } from '../data/recent-conversations.ts';
import { GifView } from '../gifs/gif-view.tsx';
import { ChosenTargets } from '../public/chosen-targets.tsx';
import { runInTurn } from '../public/run-in-turn.ts';
import { ShareTargetPicker } from '../public/share-target-picker.tsx';
import { buildShareTargets, resolveShareTarget, type ShareTarget } from '../public/share-targets.ts';
import { useSpeedDialPeople } from '../public/speed-dial.ts';
import style from './message-dialogs.module.css';

/**
 * Checked when a target is added; the sending itself takes a list of any length.
 */
const MOST_TARGETS = 10;

type ForwardDialogProps = { message: ChatMessage; onClose: () => void };

/** Passes a message on to up to ten places, one after the other. */
export function ForwardDialog({ message, onClose }: ForwardDialogProps) {
  const { targets, isLoading, error: loadingError } = useShareTargets();
  const { data: suggested = [] } = useSpeedDialPeople();
  // As they were chosen: what becomes of one meanwhile is told when its turn comes.
  const [chosen, setChosen] = useState<readonly ShareTarget[]>([]);
  const [note, setNote] = useState('');
  // The hook gets `setChosen` to take out what was reached before a failure. It gets the plain
  // `onClose`, not the one that asks about the note, because by then the note has been sent.
  const { forward, progress, error } = useForwarding(message, note, setChosen, onClose);
  const hasTouchKeyboard = useSmallTouchScreen();
  // There is progress text from the first target until the run is over, so it serves as the sign
  // of being busy too.
  const isBusy = progress !== '';
  const isFull = chosen.length >= MOST_TARGETS;

  // Takes a chosen target out, or adds one at the end while there is room. At the limit a further
  // key changes nothing, but removing still works.
  function toggle(key: string) {
    // If this is shorter than `chosen`, the target was chosen. Removal needs nothing but the
    // chosen ones, so a target that has meanwhile gone from `targets` can still be taken out.
    const others = chosen.filter((target) => target.key !== key);
    const target = targets.find((one) => one.key === key);
    if (others.length < chosen.length) setChosen(others);
    else if (target && !isFull) setChosen([...chosen, target]);
  }
  // A note of nothing but blanks is no loss, as sending trims it away. Chosen targets alone do not
  // raise the question either.
  const leaving = useAskToLeave({
    isChanged: note.trim() !== '',
    text: translate('The note you typed is lost.'),
    onLeave: onClose,
  });
  // Serves the drawer and the Cancel button alike. While a run goes on it does nothing, because a
  // failure is shown in this drawer and what remains is sent again from here.
  const close = () => !isBusy && leaving.close();
  return (
    <Drawer
      open
      onClose={close}
      title={translate('Forward message')}
      footer={
        <>
          <Button disabled={chosen.length === 0} busy={isBusy} onClick={() => void forward(chosen)}>
            {progress || forwardLabel(chosen)}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <Preview message={message} />
      <TextArea
        label={translate('Add a note')}
        placeholder={translate('Optional')}
        rows={2}
        maxLength={MESSAGE_TEXT_LIMIT}
        readOnly={isBusy}
        value={note}
        onChange={({ target }) => setNote(target.value)}
      />
      <ErrorNotice error={error} />
      <ChosenTargets
        title={translate('Forward to')}
        chosen={chosen}
        disabled={isBusy}
        onRemove={toggle}
        full={isFull && translate('Up to {n} at a time.', { n: MOST_TARGETS })}
      />
      {isLoading && <Loading label={translate('Loading your conversations…')} />}
      {Boolean(loadingError) && <ErrorNotice error={loadingError} />}
      {!isLoading && !loadingError && (
        <ShareTargetPicker
          {...{ targets, suggested, isFull }}
          chosen={chosen.map(({ key }) => key)}
          onToggle={toggle}
          disabled={isBusy}
          // It may come while somebody writes a note.
          autoFocus={!hasTouchKeyboard && note === ''}
        />
      )}
      {leaving.question}
    </Drawer>
  );
}

/**
 * Waits for both the sidebar and the people before the targets count as loaded; until then the
 * list may lack some, and the dialog holds the picker back.
 */
function useShareTargets(): { targets: ShareTarget[]; isLoading: boolean; error: unknown } {
  const ownId = useMe().me.membership?.id;
  const side = useChatSidebar();
  const people = usePeople();
  // An error counts only where there is no data: if a later reload fails, the data from before
  // stays in use. When both have failed, the sidebar's error is the one shown.
  const error = (side.data ? null : side.error) ?? (people.data ? null : people.error);
  // An error ends the loading even if the other query is still on its way, so the notice never
  // stands beside the loading sign.
  return {
    targets: buildShareTargets(side.data, people.data ?? [], ownId),
    isLoading: !error && !(side.data && people.data),
    error,
  };
}

function forwardLabel([first, ...others]: readonly ShareTarget[]): string {
  if (!first) return translate('Forward');
  // `others` leaves out the first, hence the one added: with three chosen it holds two, and the
  // label says 3.
  return others.length === 0
    ? translate('Forward to {name}', { name: first.label })
    : translate('Forward to {n}', { n: others.length + 1 });
}

function useForwarding(
  message: ChatMessage,
  note: string,
  setChosen: (change: (chosen: readonly ShareTarget[]) => readonly ShareTarget[]) => void,
  onClose: () => void,
) {
  const ownId = useMe().me.membership?.id;
  const toast = useToast();
  const navigate = useNavigate();
  const [progress, setProgress] = useState('');
  const [error, setError] = useState<unknown>(null);
  // React calls `attemptsByName` once and keeps what it gives for as long as the dialog is
  // mounted. Pressing the button again after a failure thus asks the same function with the same
  // target key; made anew at each drawing, it would know nothing of the earlier try.
  const [attemptsAt] = useState(attemptsByName);

  async function forward(targets: readonly ShareTarget[]) {
    const total = targets.length;
    setError(null);
    // Filled in the order of sending, for the link in the toast.
    const reached: Conversation[] = [];
    const { sent, failed } = await runInTurn(targets, async (target, place) => {
      // `place` counts from 0: the second of three targets reads "2 of 3". A single target gets
      // the plain words, as its name is on the button already.
      setProgress(
        total > 1
          ? translate('Forwarding to {name} ({n} of {total})…', { name: target.label, n: place + 1, total })
          : translate('Forwarding…'),
      );
      // Done when the turn of this target comes, not when it is chosen. If it throws, nothing is
      // forwarded to this target and it is not noted as reached.
      const conversation = await resolveShareTarget(target);
      await sendOnce(attemptsAt(target.key), { conversationId: conversation.id, text: note.trim() }, (to) =>
        forwardMessage(message.id, to),
      );
      // Stands after the awaited send, so that a conversation is remembered only once the message
      // has gone there.
      reached.push(conversation);
      rememberConversation(conversation, ownId);
    });
    // Frees the drawer again, which a failure needs: the reader must be able to change the choice
    // and retry.
    setProgress('');
    const [first] = sent;
    if (failed) {
      // If A was sent and B failed, A goes and B stays chosen. Targets are compared as objects,
      // not by key, so `chosen` must hold the very ones that were handed to `forward`.
      setChosen((chosen) => chosen.filter((target) => !sent.includes(target)));
      setError(failed.error);
      // When nothing was sent, the error in the drawer says enough.
      if (first) toast(partlyText(first, sent.length, failed.target), 'error');
      // The drawer stays open, with the note as it was, for another try.
      return;
    }
    // Several conversations are merely counted, without a link, since there is no single one to
    // open.
    if (sent.length > 1) toast(translate('Forwarded to {n} conversations', { n: sent.length }));
    else if (first) {
      toast(translate('Forwarded to {name}', { name: first.label }), 'ok', {
        label: translate('Open'),
        // Leads to the conversation that the target was resolved to during the run, as a target
        // carries no conversation id that could be relied on here.
        onClick: () => void navigate(`/app/chat/${reached[0]?.id}`),
      });
    }
    onClose();
  }
  return { forward, progress, error };
}

/**
 * `n` is how many were reached, and the first of them is named only when it is the only one.
 */
function partlyText({ label: name }: ShareTarget, n: number, { label: target }: ShareTarget): string {
  return n === 1
    ? translate('Forwarded to {name}. Not to {target} or after it yet.', { name, target })
    : translate('Forwarded to {n} conversations. Not to {target} or after it yet.', { n, target });
}

/** What the others will get. */
function Preview({ message }: { message: ChatMessage }) {
  // Writer, text and GIF come from the part that is passed on, but the files from the message
  // itself. If the part names no writer, a general word stands there.
  const part = partToForward(message);
  const { files, mentions } = message;
  // Named only if it is the sole file; of several just the number is told.
  const [file] = files;
  return (
    <blockquote className={style.preview}>
      <b dir="auto">{part.author ?? translate('Message')}</b>
      {part.text && <ChatText text={part.text} mentions={message.forwarded ? [] : mentions} />}
      {part.gif && <GifView gif={part.gif} />}
      {file && (
        <small>
          {files.length === 1
            ? translate('1 file: {name}', { name: file.name })
            : translate('{n} files', { n: files.length })}
        </small>
      )}
    </blockquote>
  );
}
