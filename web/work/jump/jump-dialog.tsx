/*
 * Shows a modal with one text field and the rows that answer it. `JumpBox` holds the typed text
 * and the marked row, and works out the rows anew at each render from `useCandidates` and
 * `rowsFor`. Keys and pointer both move the same mark, and both end in `jump`. That first gets the
 * path, which may take a request, then closes the box and navigates. The focus stays in the field
 * throughout, so the marked row is announced by its id.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useId, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { type Candidate, pathOf, rowsFor, useCandidates } from './candidates.tsx';
import style from './jump.module.css';

type JumpDialogProps = {
  /** Every new number asks it to open; 0 is closed. */
  open: number;
  /** What was typed before it was there. */
  typedAhead: string;
  /**
   * Called when the person dismisses the box, and also once the path of a chosen row is known.
   */
  onClose: () => void;
};

/** A few letters lead to any conversation, person, place or ticket. */
export function JumpDialog({ open, typedAhead, onClose }: JumpDialogProps) {
  // Ties the modal to its heading, which is hidden from sight but still names the dialog.
  const titleId = useId();
  return (
    <Modal open={open > 0} onDismiss={onClose} lightly labelledBy={titleId} className={style.jump}>
      <h2 id={titleId} className={text.hidden}>
        {translate('Jump to')}
      </h2>
      <JumpBox asked={open} typedAhead={typedAhead} onClose={onClose} />
    </Modal>
  );
}

/** More is not searched for. */
const LONGEST = 120;

type JumpBoxProps = Pick<JumpDialogProps, 'typedAhead' | 'onClose'> & { asked: number };

function JumpBox({ asked, typedAhead, onClose }: JumpBoxProps) {
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  // `typedAhead` is only the beginning: a later value of it does not replace what is in the field.
  const [typed, setTyped] = useState(typedAhead);
  const [active, setActive] = useState(0);
  const rows = rowsFor(typed, useCandidates(), useIsGuest());
  const navigate = useNavigate();
  // Getting a path can take a while or fail, so it runs as an action whose pending state shows a
  // spinner on the chosen row.
  const jumping = useAction(pathOf);
  const isMoved = usePointerMoves();
  // Whoever asks for it once more goes on in the box.
  useEffect(() => {
    if (asked > 0) field.current?.focus();
  }, [asked]);

  // The list can shrink while the mark stays: with `active` at 5 and three rows left, the mark is
  // at 2. Without rows it is -1, and `rows[-1]` is undefined, which `jump` ignores.
  const at = Math.min(active, rows.length - 1);
  const jump = (row: Candidate | undefined) => {
    // While one path is on its way a second choice does nothing, so two jumps cannot race each
    // other.
    if (!row || jumping.isPending) return;
    // Taken before the request starts, to be asked again when the path arrives. If the person has
    // gone elsewhere by then, the box closes but leads nowhere.
    const isStillHere = notePlace();
    jumping.mutate(row, {
      // Not once the box is closed.
      onSuccess: (path) => {
        onClose();
        if (isStillHere()) void navigate(path);
      },
    });
  };
  function onKeyDown(event: KeyboardEvent) {
    // Enter also ends a word of an input method.
    if (event.nativeEvent.isComposing) return;
    // Steps count from the row that is visibly marked, not from `active`, which may lie beyond the
    // end. They stop at the first and last row and do not wrap around.
    if (event.key === 'ArrowDown') setActive(Math.min(at + 1, rows.length - 1));
    else if (event.key === 'ArrowUp') setActive(Math.max(at - 1, 0));
    else if (event.key === 'Enter') jump(rows[at]);
    else return;
    // Reached for the three handled keys only; all others keep their effect in the field. The
    // arrows would otherwise move the text cursor too.
    event.preventDefault();
  }
  // The same id stands on the row and in `aria-activedescendant`; if the two differed, screen
  // readers would lose the marked row.
  const rowId = (place: number) => `${id}-${place}`;
  return (
    <>
      <div className={style.box}>
        <input
          ref={field}
          type="text"
          role="combobox"
          aria-label={translate('Jump to a channel, person or place')}
          aria-expanded={rows.length > 0}
          aria-autocomplete="list"
          aria-controls={id}
          aria-activedescendant={rows.length > 0 ? rowId(at) : undefined}
          placeholder={translate('Jump to a channel, person or place…')}
          autoComplete="off"
          spellCheck={false}
          maxLength={LONGEST}
          value={typed}
          onKeyDown={onKeyDown}
          onChange={({ target }) => {
            setTyped(target.value);
            // Other letters bring other rows, so the mark returns to the best one.
            setActive(0);
          }}
        />
        <kbd aria-hidden="true">{translate('Esc')}</kbd>
      </div>
      <div id={id} role="listbox" aria-label={translate('Places to go')} className={style.rows}>
        {rows.map((row, place) => (
          // oxlint-disable-next-line jsx-a11y/click-events-have-key-events -- the keys are the box's
          <div
            key={row.key}
            id={rowId(place)}
            role="option"
            tabIndex={-1}
            aria-selected={place === at}
            onMouseMove={(event) => isMoved(event) && setActive(place)}
            onMouseDown={(event) => {
              // The box keeps the focus.
              event.preventDefault();
              // Other mouse buttons must not jump, though they too leave the focus in the field.
              if (event.button === 0) jump(row);
            }}
          >
            {jumping.isPending && jumping.variables.key === row.key ? <Spinner /> : row.icon}
            <span dir="auto" title={row.label} className={classes(text.clip, style.label)}>
              {row.label}
            </span>
            <small>{row.hint}</small>
          </div>
        ))}
      </div>
      {rows.length === 0 && (
        <p role="status" className={style.nothing}>
          {translate('Nothing matches.')}
        </p>
      )}
    </>
  );
}

/** Browsers also tell of a move when the page changes under a pointer that rests. */
function usePointerMoves(): (event: MouseEvent) => boolean {
  // One position for all rows, kept in a ref because noting it needs no new render.
  const last = useRef<{ x: number; y: number }>(null);
  return ({ clientX: x, clientY: y }) => {
    const before = last.current;
    last.current = { x, y };
    // The first event only notes where the pointer is. After (10, 10), another (10, 10) is no move
    // but (10, 12) is. A list that changes under a resting pointer thus leaves the mark where the
    // keys put it.
    return before !== null && (before.x !== x || before.y !== y);
  };
}
