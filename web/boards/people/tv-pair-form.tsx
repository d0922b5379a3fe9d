/*
 * Takes the code that a TV shows and asks for the board to be put on that screen. The typed text
 * is kept as written, and the normalized code is derived from it on each render; that code decides
 * whether anything can be sent and is also what is sent. Below the field a status line or an error
 * tells how it went.
 */
import { useMutation } from '@tanstack/react-query';
import { TvMinimal } from 'lucide-react';
import { type SubmitEvent, useId, useState } from 'react';
import { normalizeBoardCode } from '#shared/vocabulary/boards.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { boardRequest } from '../board-client.ts';
import { BoardError } from './board-error.tsx';
import style from './host-controls.module.css';

/**
 * Counted after `normalizeBoardCode`, not in the typed text, which is why the field itself accepts
 * up to 10 characters.
 */
const CODE_LENGTH = 8;

/** Puts the board on a screen that shows a code. `tvLimit`: so many may show it at once; null: any number. */
export function TvPairForm({ boardKey, tvLimit }: { boardKey: string; tvLimit: number | null }) {
  const id = useId();
  const [typed, setTyped] = useState('');
  const pairCode = normalizeBoardCode(typed);
  const pairing = useMutation({
    // Addressed by the board's key. `showOnTv` sends the same request, but has to open the board
    // first to get that key.
    mutationFn: () => boardRequest(boardKey, '/tv', { body: { pairCode } }),
    // The success line outlives this: it hangs on the mutation, not on the field, and goes when
    // the next pairing starts.
    onSuccess: () => setTyped(''),
  });
  const canShow = pairCode.length === CODE_LENGTH && !pairing.isPending;
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    if (canShow) pairing.mutate();
  };
  return (
    <form className={style.part} aria-labelledby={id} onSubmit={submit}>
      <h2 id={id} className={style.withIcon}>
        <TvMinimal />
        {translate('Show on a TV')}
      </h2>
      <p>
        {translate('Open the Lumra TV app and type the code it shows here.')}{' '}
        {tvLimit !== null && translate('Up to {n} TVs.', { n: tvLimit })}
      </p>
      <div className={style.share}>
        <TextField
          label={translate('TV code')}
          placeholder={translate('TV code')}
          maxLength={10}
          autoCapitalize="characters"
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
        <Button type="submit" variant="secondary" disabled={!canShow} busy={pairing.isPending}>
          {translate('Show')}
        </Button>
      </div>
      {pairing.isSuccess && <p role="status">{translate('The TV is joining this board.')}</p>}
      <BoardError error={pairing.error} />
    </form>
  );
}
