/*
 * Lists the people of a board and lets a host change roles or remove somebody. People, the
 * reader's own kind and who is being followed come from the store; each row reports what was
 * pressed, and the panel sends the request. A role change goes out at once, while a removal first
 * waits in `leaving` for the dialog. Following needs no request here, as it is handed straight to
 * the store.
 */
import { useMutation } from '@tanstack/react-query';
import { UserRoundMinus } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { personColour } from '#shared/boards/paint/colours.ts';
import type { BoardPerson } from '#shared/records/boards.ts';
import type { BoardRole, PersonKind } from '#shared/vocabulary/boards.ts';
import { type Word, wordKey } from '#shared/words.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { translate } from '#web/foundation/words.ts';
import { boardRequest } from '../board-client.ts';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import { BoardError } from './board-error.tsx';
import style from './people-panel.module.css';
import { countsAsPerson, personName, presentPeople } from './person-name.ts';

/**
 * Serves both as the options of a host's select and as the wording of the role that others read.
 */
const ROLE_CHOICES: readonly { role: BoardRole; label: Word }[] = [
  { role: 'host', label: wordKey('Host') },
  { role: 'editor', label: wordKey('Can edit') },
  { role: 'notes', label: wordKey('Notes only') },
  { role: 'viewer', label: wordKey('Watch only') },
];

/**
 * A kind that is missing here simply gets no tag.
 */
const KIND_TAGS: Partial<Record<PersonKind, Word>> = {
  visitor: wordKey('Visitor'),
  tv: wordKey('TV'),
  sibbo: wordKey('Sibbo'),
};

type Props = {
  store: BoardStore;
  boardKey: string;
  /** The reader is a host, and the board has not finished. */
  isHost: boolean;
};

/**
 * Either a role or a removal, always with the person, so that the row concerned can be found again
 * while the request runs.
 */
type Change = { person: BoardPerson } & ({ role: BoardRole } | { remove: true });

/** Who is on the board. */
export function BoardPeoplePanel({ store, boardKey, isHost }: Props) {
  const people = useBoardState(store, (state) => state.people);
  // Whether the reader is a TV, not whether the board has one. False as long as `me` is missing.
  const isTv = useBoardState(store, ({ me }) => me?.kind === 'tv');
  // The person whose removal waits for confirmation; null keeps the dialog closed.
  const [leaving, setLeaving] = useState<BoardPerson | null>(null);
  const change = useMutation({
    // The presence of `role` picks the request, and also tells TypeScript which half of `Change`
    // it has.
    mutationFn: ({ person, ...what }: Change) => {
      const path = `/people/${person.id}`;
      return 'role' in what
        ? boardRequest(boardKey, `${path}/role`, { body: { role: what.role } })
        : boardRequest(boardKey, `${path}/remove`, { method: 'POST' });
    },
  });
  // Those who are there stand first: a board may have had hundreds of visitors.
  const shown = people
    .filter(({ kind, me }) => kind !== 'tv' || isHost || me)
    .toSorted((a, b) => Number(b.present) - Number(a.present));
  // Counted from all people, not from the list shown, which also contains those who are away. The
  // heading can therefore say 2 above a list of ten.
  const present = presentPeople(people);
  // True also when nobody at all is present, since only somebody other than the reader ends it.
  const isAlone = !present.some(({ me }) => !me);
  return (
    <section className={style.panel} aria-labelledby="board-people">
      <h2 id="board-people">
        {translate('People')} <span className={text.muted}>{present.length}</span>
      </h2>
      <ul>
        {shown.map((person) => (
          <PersonRow
            key={person.id}
            {...{ store, person, isHost, isTv }}
            name={personName(people, person)}
            isBusy={change.isPending && change.variables.person.id === person.id}
            onRole={(role) => change.mutate({ person, role })}
            onRemove={() => setLeaving(person)}
          />
        ))}
      </ul>
      <BoardError error={change.error} />
      {!isTv && isAlone && (
        <p className={style.hint}>
          {translate(
            'To try Follow, ask someone to join, or open this board on another device as a guest with the board code. Your own devices count as one person.',
          )}
        </p>
      )}
      <ConfirmDialog
        open={leaving !== null}
        danger
        title={translate('Remove {name} from this board?', {
          name: leaving ? personName(people, leaving) : '',
        })}
        text={translate('What they wrote stays. They come back only with a code or link from a host.')}
        confirmLabel={translate('Remove')}
        onConfirm={() => {
          // The dialog closes without waiting for the answer. Meanwhile the row is disabled
          // through `isBusy`, and a failure appears below the list.
          if (leaving) change.mutate({ person: leaving, remove: true });
          setLeaving(null);
        }}
        onCancel={() => setLeaving(null)}
      />
    </section>
  );
}

type RowProps = Pick<Props, 'store' | 'isHost'> & {
  person: BoardPerson;
  name: string;
  isTv: boolean;
  isBusy: boolean;
  onRole: (role: BoardRole) => void;
  onRemove: () => void;
};

/**
 * A host can remove any row but their own, TVs included, whereas the role select also needs
 * `countsAsPerson`. The letter in the dot is taken with `Array.from`, so a character outside the
 * basic plane, such as an emoji, is not cut in half; an empty name gives "?".
 */
function PersonRow({ store, person, name, isHost, isTv, isBusy, onRole, onRemove }: RowProps) {
  // The store holds a single followed id, so following somebody else ends this one without further
  // work.
  const isFollowed = useBoardState(store, ({ following }) => following === person.id);
  const isPerson = countsAsPerson(person);
  const tag = KIND_TAGS[person.kind];
  // Undefined for a role that is not among the choices, and then no role text is shown.
  const role = ROLE_CHOICES.find(({ role }) => role === person.role);
  // A TV cannot follow, nobody can follow themselves, and whoever is followed must be present. The
  // button thus disappears when that person goes away.
  const canFollow = !isTv && !person.me && isPerson && person.present;
  // `|| undefined` leaves the attribute out for those present; React would write a plain false as
  // "false", which a selector for `[data-away]` still matches.
  return (
    <li className={style.person} data-away={!person.present || undefined}>
      <span
        className={style.dot}
        style={{ '--person': personColour(person) } as CSSProperties}
        aria-hidden="true"
      >
        {Array.from(name)[0]?.toUpperCase() ?? '?'}
      </span>
      <div className={style.name}>
        <b title={name}>{person.me ? translate('{name} (you)', { name }) : name}</b>
        <small>
          {tag && <span>{translate(tag)}</span>}
          {!person.present && <span>{translate('Away')}</span>}
          {isHost && !person.me && isPerson ? (
            <select
              aria-label={translate('Role of {name}', { name })}
              value={person.role}
              disabled={isBusy}
              onKeyDown={openByKeys}
              onChange={({ target }) => onRole(target.value as BoardRole)}
            >
              {ROLE_CHOICES.map(({ role, label }) => (
                <option key={role} value={role}>
                  {translate(label)}
                </option>
              ))}
            </select>
          ) : (
            isPerson && role && <span>{translate(role.label)}</span>
          )}
        </small>
      </div>
      {canFollow && (
        <Button
          variant="secondary"
          size="sm"
          aria-pressed={isFollowed}
          onClick={() => store.follow(isFollowed ? null : person.id)}
        >
          {isFollowed ? translate('Stop following') : translate('Follow')}
        </Button>
      )}
      {isHost && !person.me && (
        <IconButton
          size="sm"
          label={translate('Remove')}
          icon={<UserRoundMinus />}
          disabled={isBusy}
          onClick={onRemove}
        />
      )}
    </li>
  );
}
