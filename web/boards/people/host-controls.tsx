/*
 * Gives a host the settings that apply to everyone on a board. Each control shows the value in the
 * store's board and sends a PATCH with just the one setting it changes. No setting is written to
 * the store here, so a control moves only when the store holds a changed board. All settings share
 * one mutation, and its error appears once, near the end of the panel. The forms for TVs,
 * invitations and channels are left out while the board is a draft.
 */
import { useMutation } from '@tanstack/react-query';
import { Minus, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, type Ref, useEffect, useId, useRef } from 'react';
import type { BoardSettingsPatch } from '#shared/rules/boards.ts';
import type { ReportVisibility, VisitorMode } from '#shared/vocabulary/boards.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { boardRequest } from '../board-client.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BoardError } from './board-error.tsx';
import style from './host-controls.module.css';
import { BoardInvitePanel } from './invite-panel.tsx';
import { ShareToChannelForm } from './share-to-channel.tsx';
import { TvPairForm } from './tv-pair-form.tsx';

const VISITOR_MODES: readonly { value: VisitorMode; label: Word; about: Word }[] = [
  { value: 'off', label: wordKey('Off'), about: wordKey('No one joins') },
  { value: 'watch', label: wordKey('Watch'), about: wordKey('See the board') },
  { value: 'notes', label: wordKey('Add notes'), about: wordKey('Notes and votes') },
  { value: 'edit', label: wordKey('Edit'), about: wordKey('Everything') },
];

const REPORTS_VISIBILITY_CHOICES: readonly { value: ReportVisibility; label: Word }[] = [
  { value: 'hosts', label: wordKey('Hosts only') },
  { value: 'members', label: wordKey('People in the vavado') },
  { value: 'everyone', label: wordKey('Everyone') },
];

/**
 * Each `name` is both the field read from the board and the field sent in the patch, so an entry
 * must be a boolean under the same name in both. `as const` keeps the names literal, which lets
 * `board[name]` be type-checked.
 */
const SWITCHES = [
  { name: 'locked', label: wordKey('Lock board') },
  { name: 'frozen', label: wordKey('Freeze everyone') },
  { name: 'followHost', label: wordKey('Bring everyone to my view') },
  { name: 'namesHidden', label: wordKey('Hide names') },
] as const;

/**
 * Votes run from 0 to this number, and 0 is shown as "Off".
 */
const MOST_VOTES = 10;

type Props = {
  store: BoardStore;
  boardKey: string;
  boardId: string;
  /** Begins with who may come, and how. */
  isSharing: boolean;
  /**
   * Without it there is no delete button. Nothing is asked or deleted here, so any confirmation is
   * up to the caller.
   */
  onDelete?: (() => void) | undefined;
};

/** What a host decides for everyone. All of it shows what the server has, not what was pressed. */
export function BoardHostControls({ store, boardKey, boardId, isSharing, onDelete }: Props) {
  const guests = useRef<HTMLDivElement>(null);
  // Depends on `isSharing` alone, so later changes of the board do not pull the host back to this
  // spot after scrolling away.
  useEffect(() => {
    if (isSharing) guests.current?.scrollIntoView({ block: 'start' });
  }, [isSharing]);
  const board = useBoardState(store, (state) => state.board);
  // While a request runs, `change.variables` holds the latest patch, which the vote count below
  // relies on.
  const change = useMutation({
    mutationFn: (patch: BoardSettingsPatch) =>
      boardRequest(boardKey, '/board', { method: 'PATCH', body: patch }),
  });
  // Has to stay below the hooks, since React needs them called in the same order on each render.
  if (!board) return null;
  const { visitorMode, reportsVisibility, draft } = board;
  // Somebody who presses several times means each of them.
  const asked = change.isPending ? change.variables.votesPerPerson : undefined;
  // With 3 votes on the board, two quick presses on plus send 4 and then 5, because the second
  // counts from the pending 4. The number displayed stays at the board's 3 meanwhile. A pending
  // patch for another setting has no votes in it, so the board's value counts again.
  const votes = asked ?? board.votesPerPerson;
  const setVotes = (votesPerPerson: number) => change.mutate({ votesPerPerson });
  return (
    <div className={style.controls}>
      <div className={style.switches}>
        {SWITCHES.map(({ name, label }) => (
          <label key={name}>
            <span>{translate(label)}</span>
            <Switch
              checked={board[name]}
              onChange={() => {
                // Comes before the request, and when the switch is turned off as well as on.
                if (name === 'followHost') store.showOwnView();
                // Negates the board's value instead of reading the switch, so the request asks for
                // the opposite of what is displayed.
                change.mutate({ [name]: !board[name] });
              }}
            />
          </label>
        ))}
      </div>
      <Choices ref={guests} label={translate('Guests can')}>
        {VISITOR_MODES.map(({ value, label, about }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === visitorMode}
            onClick={() => change.mutate({ visitorMode: value })}
          >
            {translate(label)}
            <small>{translate(about)}</small>
          </button>
        ))}
      </Choices>
      <div className={style.votes} role="group" aria-label={translate('Votes per person')}>
        <span>{translate('Votes per person')}</span>
        <IconButton
          label={translate('Fewer votes')}
          size="sm"
          icon={<Minus />}
          disabled={votes <= 0}
          onClick={() => setVotes(Math.max(0, votes - 1))}
        />
        <output aria-live="polite">
          {board.votesPerPerson === 0 ? translate('Off') : board.votesPerPerson}
        </output>
        <IconButton
          label={translate('More votes')}
          size="sm"
          icon={<Plus />}
          disabled={votes >= MOST_VOTES}
          onClick={() => setVotes(Math.min(MOST_VOTES, votes + 1))}
        />
      </div>
      <Choices label={translate('Report cards visible to')}>
        {REPORTS_VISIBILITY_CHOICES.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === reportsVisibility}
            onClick={() => change.mutate({ reportsVisibility: value })}
          >
            {translate(label)}
          </button>
        ))}
      </Choices>
      {!draft && <TvPairForm boardKey={boardKey} tvLimit={board.limits.tvsPerBoard} />}
      {!draft && visitorMode !== 'off' && <BoardInvitePanel boardId={boardId} visitorMode={visitorMode} />}
      {!draft && <ShareToChannelForm boardId={boardId} />}
      <BoardError error={change.error} />
      {onDelete && (
        <Button variant="danger" icon={<Trash2 />} onClick={onDelete}>
          {translate('Delete board')}
        </Button>
      )}
    </div>
  );
}

/**
 * A titled group of buttons. `useId` gives each use its own heading id; a fixed one would clash,
 * as the panel shows two groups at once.
 */
function Choices({
  ref,
  label,
  children,
}: {
  ref?: Ref<HTMLDivElement>;
  label: string;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <div ref={ref} role="group" aria-labelledby={id} className={style.choices}>
      <h2 id={id}>{label}</h2>
      <div>{children}</div>
    </div>
  );
}
