/*
 * Gets a board onto a screen in either of two ways: it shows a pairing code and polls until a
 * board has been sent to it, or it joins a board whose code is typed in. Both end in `onBoard`
 * with the board's key and id. The pairing loop runs from mount to unmount beside the form, and a
 * flag shared with the polling stops it when the screen goes. With a shell, the keys of a remote
 * also move the focus and go back.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { JoinedBoard, TvPairing, TvState } from '#shared/records/boards.ts';
import { formatBoardCode, normalizeBoardCode } from '#shared/vocabulary/boards.ts';
import { inEnglish } from '#shared/words.ts';
import { ApiError } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { boardRootRequest } from '../board-client.ts';
import { QrCanvas } from './qr-canvas.tsx';
import style from './tv.module.css';
import { leaveTvApp, runTvBackHandlers, type TvShell, tvKey } from './tv-shell.ts';

export type ShownBoard = { key: string; boardId: string };

/**
 * `POLL_MS` lies between two questions about a code that is shown, `RETRY_MS` between two attempts
 * to get a code at all.
 */
const POLL_MS = 2000;
const RETRY_MS = 15_000;
const CODE_LENGTH = 8;

type Props = { shell: TvShell | null; onBoard: (board: ShownBoard) => void };

/** The code that puts a board here, or the code of a board to type. */
export function PairingScreen({ shell, onBoard }: Props) {
  const { pairing, failure } = usePairing(onBoard);
  const form = useRef<HTMLFormElement>(null);
  const [code, setCode] = useState('');
  /** Until the answer is there, it is the same screen. */
  const clientKey = useRef(newClientKey());
  // Repeated attempts send the same `clientKey`, as it sits in a ref and does not change between
  // renders.
  const joining = useMutation({
    mutationFn: (key: string) =>
      boardRootRequest<JoinedBoard>('/join', {
        body: { key, name: 'TV', tv: true, clientKey: clientKey.current },
      }),
    onSuccess: ({ key, board }) => onBoard({ key, boardId: board.id }),
  });
  useRemote(shell, form);
  // The length is checked after normalizing, not on the raw text: the field takes up to 10
  // characters, and the placeholder with its space already has 9. A code of another length is
  // ignored without a message, and so is a second submit while the first is pending.
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    const key = normalizeBoardCode(code);
    if (key.length === CODE_LENGTH && !joining.isPending) joining.mutate(key);
  };
  // An error from the typed code goes before one from pairing, since it answers what the person
  // just did. It clears when the next join starts.
  const error = joining.error ? textOf(joining.error) : failure;
  return (
    <main className={style.pairing}>
      <div className={style.how}>
        <h1>{translate('Put a board on this TV')}</h1>
        <output className={style.code} aria-label={translate('Pairing code')}>
          {pairing ? formatBoardCode(pairing.pairCode) : '···· ····'}
        </output>
        <p>
          {translate('On your laptop, phone or tablet, open the board in Lumra.')}
          <br />
          {translate('Choose Show on a TV and type this code.')}
        </p>
        <form ref={form} noValidate onSubmit={submit}>
          <TextField
            label={shell ? translate('Or enter a board code') : translate('Or type a board code')}
            placeholder={inEnglish('WDRK AWQ7')}
            maxLength={10}
            autoCapitalize="characters"
            autoComplete="off"
            spellCheck={false}
            className={style.typed}
            value={code}
            onChange={({ target }) => setCode(target.value)}
          />
          <Button type="submit" busy={joining.isPending}>
            {translate('Join')}
          </Button>
        </form>
        {error && <p role="alert">{error}</p>}
        <p className={style.small}>{translate('This code changes every 10 minutes')}</p>
      </div>
      {pairing && (
        <div className={style.scan}>
          <QrCanvas
            text={new URL(`/app/lumra?tv=${pairing.pairCode}`, location.href).href}
            label={translate('Scan with your phone to send a board here')}
          />
          <p>{translate('Scan with your phone to send a board here')}</p>
          <p className={style.small}>
            {translate('New to Lumra? Scan the code to sign up free, then start a board.')}
          </p>
        </div>
      )}
    </main>
  );
}

/**
 * An `ApiError` without a message falls through to the general sentence, as does any other kind of
 * error.
 */
const textOf = (error: unknown): string =>
  (error instanceof ApiError && error.message) || inEnglish('Something went wrong.');

/** Shows one code after the other until somebody has put a board here. */
function usePairing(onBoard: Props['onBoard']) {
  const [pairing, setPairing] = useState<TvPairing | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  // Lets the effect call the newest `onBoard` without depending on it. As a dependency, a new
  // function from the parent would restart the loop and throw away the code on the screen.
  const show = useEffectEvent(onBoard);
  useEffect(() => {
    // An object rather than a plain boolean, so that `boardFor` sees the change as well when the
    // cleanup sets it. It is checked again after each wait, because the screen may have gone in
    // the meantime.
    const page = { isOpen: true };
    const begin = async (): Promise<TvPairing | null> => {
      try {
        return await boardRootRequest<TvPairing>('/tv/start', { method: 'POST' });
      } catch (error) {
        if (page.isOpen) setFailure(textOf(error));
        return null;
      }
    };
    const run = async () => {
      while (page.isOpen) {
        const next = await begin();
        if (!page.isOpen) return;
        // A failed start sets null here, which puts the dots back in place of the code and hides
        // the QR code until an attempt succeeds.
        setPairing(next);
        if (next) setFailure(null);
        // No board means another round: at once with a new code when the old one is over, or after
        // 15 seconds when none could be had.
        const board = next ? await boardFor(next, page) : await sleep(RETRY_MS);
        if (board && page.isOpen) {
          show(board);
          return;
        }
      }
    };
    void run();
    return () => {
      page.isOpen = false;
    };
  }, []);
  return { pairing, failure };
}

/** Asks until a board has come, or the code is over. */
async function boardFor({ pairKey }: TvPairing, page: { isOpen: boolean }): Promise<ShownBoard | null> {
  while (page.isOpen) {
    await sleep(POLL_MS);
    if (!page.isOpen) return null;
    try {
      // A 404 ends the polling with null, upon which `usePairing` fetches the next code. After any
      // other failure the loop asks again about the same code 2 seconds later.
      const state = await boardRootRequest<TvState>(`/tv/${pairKey}`);
      if (state.state === 'joined') return { key: state.key, boardId: state.boardId };
    } catch (error) {
      // Other failures pass by themselves.
      if (error instanceof ApiError && error.status === 404) return null;
    }
  }
  return null;
}

/** A remote moves between the field and its button, and its back key leaves. */
function useRemote(shell: TvShell | null, form: { readonly current: HTMLFormElement | null }): void {
  useEffect(() => {
    // Without a shell there is no listener, and the browser's own keyboard handling stays as it
    // is.
    if (!shell) return undefined;
    const press = (event: KeyboardEvent) => {
      const [field, button] = [form.current?.querySelector('input'), form.current?.querySelector('button')];
      const key = tvKey(event);
      const isHere = document.activeElement === field;
      // There the key deletes a letter.
      if (key === 'Escape' && isHere && field?.value) return;
      // Back first goes to the registered handlers, and the app is left only if none of them took
      // it. With two places to go, both arrows lead from the field to the button and from the
      // button to the field. When neither has the focus, down picks the field and up the button.
      if (key === 'Escape') {
        if (!runTvBackHandlers()) leaveTvApp();
      } else if (key === 'ArrowDown') (isHere ? button : field)?.focus();
      else if (key === 'ArrowUp') (document.activeElement === button ? field : button)?.focus();
      else return;
      // Reached just for the keys handled above. The others return earlier, so that letters still
      // get typed and Enter still submits.
      event.preventDefault();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [shell, form]);
}
