/*
 * A form that sends the pending share to the chosen conversations. Message, organization and
 * chosen keys live in a store kept per share, while progress and failure belong to the mounted
 * sheet. The organization in the store decides which places usePlaces offers and how to send to
 * them. Submitting runs the handler from useSending: a failure takes the places already reached
 * out of the choice and keeps the sheet open, a success clears the share and leaves the page.
 */
import { File as FileIcon } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { MAX_MESSAGE_FILES } from '#shared/vocabulary/files.ts';
import { ChosenTargets } from '#web/chat/public/chosen-targets.tsx';
import { rememberConversation } from '#web/chat/public/remember.ts';
import { ShareTargetPicker } from '#web/chat/public/share-target-picker.tsx';
import type { ShareTarget } from '#web/chat/public/share-targets.ts';
import { WriteBox } from '#web/foundation/compose/write-box.tsx';
import { clearShare, type PendingShare, pendingShare } from '#web/foundation/host/shared-into-app.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { byName } from '#web/foundation/name-order.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { sendShare } from './send-share.ts';
import { keptFor } from './share-state.ts';
import style from './sharing.module.css';
import { usePlaces } from './use-places.ts';

const MOST_PLACES = 10;

/** Sends what a phone shared into the app to up to ten places, in whichever of the person's organizations. */
export function ShareSheet({ share }: { share: PendingShare }) {
  const { organization, organizations } = useMe().me;
  const isOne = organizations.some(({ id }) => id === share.orgId);
  // The organization named by the share counts only if the person belongs to it; otherwise the
  // current one is taken. This is just the starting value: once the share has an entry, keptFor
  // ignores the argument, so rendering again does not undo a change made in the select.
  const { store } = keptFor(share, (isOne && share.orgId) || (organization?.id ?? ''));
  const { organizationId, text: written, chosen: keys } = useStore(store);
  const places = usePlaces(organizationId);
  const { targets, suggested, people, sending, error } = places;
  const [progress, setProgress] = useState('');
  const [failure, setFailure] = useState<unknown>(null);
  // The progress text doubles as the busy flag, so setting it back to an empty string is what
  // unlocks the form.
  const isBusy = progress !== '';
  // The store holds keys, the form needs targets. A key without a target yields an empty array,
  // which flatMap drops, so it is neither shown nor counted nor sent to, though it stays in the
  // store until the next toggle. The order of choosing is kept.
  const chosen = keys.flatMap((key) => targets.find((target) => target.key === key) ?? []);
  const isFull = chosen.length >= MOST_PLACES;
  // Cut to what one message may hold. The notice below appears if this cut removed something or if
  // the share itself says there were too many.
  const files = share.files.slice(0, MAX_MESSAGE_FILES);
  const send = useSending(share, places, setProgress, setFailure);

  function toggle(key: string) {
    const known = chosen.map((target) => target.key);
    const others = known.filter((other) => other !== key);
    // The lengths tell the two cases apart. A chosen key leaves others one shorter and is removed,
    // which also works when the list is full. For a new key both are equal, and with ten places
    // chosen the toggle does nothing.
    if (others.length === known.length && isFull) return;
    const next = others.length < known.length ? others : [...known, key];
    store.set((state) => ({ ...state, chosen: next }));
  }

  return (
    <form
      className={style.sheet}
      onSubmit={(event) => {
        event.preventDefault();
        void send(chosen, files);
      }}
    >
      {organizations.length > 1 && (
        <Select
          label={translate('Organization')}
          value={organizationId}
          disabled={isBusy}
          onChange={({ target }) =>
            store.set((state) => ({ ...state, organizationId: target.value, chosen: [] }))
          }
        >
          {byName(organizations).map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      )}
      <SharedFiles files={files} />
      {(share.tooMany || share.files.length > files.length) && (
        <Notice kind="info">
          {translate('Only the first {n} files are sent.', { n: MAX_MESSAGE_FILES })}
        </Notice>
      )}
      {share.tooBig && <Notice kind="warn">{translate('A file over 100 MB was left out.')}</Notice>}
      <WriteBox
        label={translate('Message')}
        rows={2}
        placeholder={translate('Add a message')}
        maxLength={MESSAGE_TEXT_LIMIT}
        people={people}
        readOnly={isBusy}
        value={written}
        onChange={(typed) => store.set((state) => ({ ...state, text: typed }))}
      />
      <ErrorNotice error={failure} />
      <ChosenTargets
        heading="h2"
        title={
          chosen.length > 1
            ? translate('Send to {n} conversations', { n: chosen.length })
            : translate('Send to')
        }
        chosen={chosen}
        disabled={isBusy}
        onRemove={toggle}
        full={isFull && translate('Up to {n} conversations at a time.', { n: MOST_PLACES })}
      />
      {error ? (
        <ErrorNotice error={error} />
      ) : sending ? (
        <ShareTargetPicker
          {...{ targets, suggested, isFull }}
          heading="h2"
          chosen={chosen.map(({ key }) => key)}
          onToggle={toggle}
          disabled={isBusy}
        />
      ) : (
        <Loading label={translate('Loading your conversations…')} />
      )}
      <footer className={style.foot}>
        <CancelButton disabled={isBusy} />
        <Button
          type="submit"
          busy={isBusy}
          disabled={chosen.length === 0 || (files.length === 0 && written.trim() === '')}
        >
          {progress || sendLabel(chosen)}
        </Button>
      </footer>
    </form>
  );
}

/**
 * One target is named, several are counted: with three, others holds two, and the label says 3.
 */
function sendLabel([first, ...others]: readonly ShareTarget[]): string {
  if (!first) return translate('Send');
  return others.length === 0
    ? translate('Send to {name}', { name: first.label })
    : translate('Send to {n}', { n: others.length + 1 });
}

function CancelButton({ disabled }: { disabled: boolean }) {
  const navigate = useNavigate();
  const leave = () => {
    // The share goes first, then the page. Replacing the history entry keeps Back from returning
    // to a share page with nothing left to share.
    clearShare();
    void navigate('/app', { replace: true });
  };
  return (
    <Button variant="secondary" disabled={disabled} onClick={leave}>
      {translate('Cancel')}
    </Button>
  );
}

function SharedFiles({ files }: Pick<PendingShare, 'files'>) {
  if (files.length === 0) return null;
  const label = files.length === 1 ? translate('1 file') : translate('{n} files', { n: files.length });
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls sideways, also by keyboard
    <ul aria-label={label} tabIndex={0} className={style.files}>
      {files.map(({ url, name, type }) => (
        <li key={url}>
          {type.startsWith('image/') ? (
            <img src={url} alt={name} title={name} loading="lazy" />
          ) : (
            <span className={style.chip} title={name}>
              <FileIcon />
              <span dir="auto" className={text.clip}>
                {name}
              </span>
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}

/**
 * Builds the submit handler. Text and organization are read from the store when it runs, while
 * places and files are handed in by the form, already resolved and cut.
 */
function useSending(
  share: PendingShare,
  { people, ownId, sending }: ReturnType<typeof usePlaces>,
  setProgress: (progress: string) => void,
  setFailure: (failure: unknown) => void,
) {
  const { organization, organizations } = useMe().me;
  const toast = useToast();
  const navigate = useNavigate();

  return async (places: readonly ShareTarget[], files: PendingShare['files']) => {
    const [place] = places;
    // Without a sending function the places are still loading, and without a first place there is
    // nobody to send to; a submit then does nothing.
    if (!sending || !place) return;
    // The sheet has already made the entry for this share, so the empty organization id is not
    // used and the same store and map come back.
    const { store, sentTo } = keptFor(share, '');
    const { organizationId, text: written } = store.get();
    const isHere = organizationId === organization?.id;
    // Has to be called before the wait; the function it returns is asked after it, and a false
    // answer stops the navigation at the end.
    const isStillHere = notePlace();
    setFailure(null);
    let reached = '';
    // A failure comes back as failed, beside the places that were sent. The sentTo map is the one
    // kept with the share, so a second submit gets what the first recorded in it.
    const { sent, failed } = await sendShare(places, {
      organizationId,
      text: written.trim(),
      files,
      people,
      sending,
      sentTo,
      tell: setProgress,
      onSent: (conversation) => {
        // Overwritten by each conversation, so it holds the last one. It is used only when there
        // was a single place.
        reached = conversation.id;
        rememberConversation(conversation, ownId, organizationId);
      },
    });
    setProgress('');
    const names = (some: readonly ShareTarget[]) =>
      some.length > 1 ? translate('{n} conversations', { n: some.length }) : (some[0]?.label ?? '');
    if (failed) {
      const done = sent.map(({ key }) => key);
      // Places already reached leave the choice, so submitting again does not send to them twice.
      // If A was sent and B failed, B and whatever was chosen after it stay.
      store.set((state) => ({ ...state, chosen: state.chosen.filter((key) => !done.includes(key)) }));
      setFailure(failed.error);
      // If nothing was sent, the error notice in the form says enough; the toast is for a send
      // that got only part of the way.
      if (sent.length > 0) {
        const told = { names: names(sent), target: failed.target.label };
        toast(translate('Sent to {names}. Not sent to {target} or after it yet.', told), 'error');
      }
      return;
    }
    const org =
      organizations.find(({ id }) => id === organizationId)?.name ?? translate('the other organization');
    toast(
      isHere
        ? translate('Sent to {names}', { names: names(places) })
        : translate('Sent to {names} in {org}', { names: names(places), org }),
      'ok',
    );
    // Something else may have been shared meanwhile, and waits on this page.
    if (pendingShare() !== share) return;
    clearShare();
    // Whoever has moved on in the meantime is not pulled away from where they are, but the share
    // is cleared all the same.
    if (!isStillHere()) return;
    // Only a single place in the current organization opens its conversation. Several places, or
    // one in another organization, lead to /app.
    void navigate(isHere && places.length === 1 ? `/app/chat/${reached}` : '/app', { replace: true });
  };
}
