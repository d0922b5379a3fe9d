/*
 * Stacks the messages that matter at the moment, from following to held edits, the connection and
 * errors. `heldText` and `connectionText` serve as selectors and reduce the store's state to one
 * text or null each, so both can show at the same time. The offer to follow again goes away by
 * itself, whereas an error has a button that clears it in the store.
 */
import { type ReactNode, useEffect } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { BoardStore } from '../store/board-store.ts';
import type { BoardStoreState } from '../store/state.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-screen.module.css';
import { FollowBar } from './follow-bar.tsx';

/**
 * How long the offer to follow again stays.
 */
const STOPPED_MS = 4000;

/** What the person has to know right now, over the top of the board. */
export function BoardNotices({ store, children }: { store: BoardStore; children?: ReactNode }) {
  const error = useBoardState(store, (state) => state.error);
  const held = useBoardState(store, heldText);
  const connection = useBoardState(store, connectionText);
  return (
    <div className={style.notices}>
      {children}
      <FollowBar store={store} />
      <StoppedFollowing store={store} />
      {[held, connection].map(
        (text) =>
          text && (
            <p key={text} role="status">
              {text}
            </p>
          ),
      )}
      {error && (
        <Notice kind="error">
          {error}
          <Button variant="ghost" size="sm" onClick={store.clearError}>
            {translate('Dismiss')}
          </Button>
        </Notice>
      )}
    </div>
  );
}

/** Whoever moved the view by mistake follows again with one press. */
function StoppedFollowing({ store }: { store: BoardStore }) {
  const stopped = useBoardState(store, (state) => state.stoppedFollowing);
  const people = useBoardState(store, (state) => state.people);
  // When somebody else takes the place of `stopped`, the cleanup ends the old timer, which would
  // otherwise cut the new offer short.
  useEffect(() => {
    if (!stopped) return undefined;
    const timer = setTimeout(store.clearStoppedFollowing, STOPPED_MS);
    return () => clearTimeout(timer);
  }, [stopped, store]);
  // Somebody no longer among the people gets no message, but the timer above still clears the
  // state.
  const person = people.find(({ id }) => id === stopped);
  if (!person) return null;
  return (
    <p role="status" className={style.stopped}>
      {translate('Stopped following {name}', { name: person.name || translate('this person') })}
      <Button variant="ghost" size="sm" onClick={() => store.follow(person.id)}>
        {translate('Follow')}
      </Button>
    </p>
  );
}

function heldText({ board, me }: BoardStoreState): string | null {
  // The host can go on in spite of a pause or lock and needs no notice. For others a pause goes
  // before a lock: a board that is both reads as paused.
  if (!board || board.finished || me?.role === 'host') return null;
  if (board.frozen) return translate('The host has paused editing');
  return board.locked ? translate('The board is locked') : null;
}

/**
 * Gives one text at a time, and the order decides which. While reconnecting, the reasons for held
 * work stay hidden; after that a full board goes before other holds, because there it takes a
 * deletion to go on.
 */
function connectionText({ status, saving, pending }: BoardStoreState): string | null {
  if (status === 'reconnecting') return translate('Reconnecting...');
  if (pending.some(({ held }) => held === 'full')) {
    return translate(
      'This board is full. Your work is kept here, and goes up once something on the board is deleted.',
    );
  }
  // Any other reason for holding. Entries without `held` do not lead to a text here.
  if (pending.some(({ held }) => held)) {
    return translate('Your work is kept and goes up when the host lets everyone go on.');
  }
  // Ordinary saving stays silent; just repeated tries are worth a message.
  if (saving !== 'retrying') return null;
  return translate('Saving... your work is kept and goes up when the connection is back.');
}
