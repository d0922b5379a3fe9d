/*
 * Shows a host the board's code and link, with buttons that create, renew or switch off either.
 * What is displayed comes from `useSharing`, and changes go through `shareBoard`; both are given
 * the visitor mode along with the board. Copying uses the browser's clipboard and falls back to a
 * selectable field. The remaining life of the code is counted by a small clock of its own, so its
 * ticks redraw only that text.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { ShareSettings } from '#shared/rules/boards.ts';
import { formatBoardCode, type VisitorMode } from '#shared/vocabulary/boards.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { shareBoard, useSharing } from '../queries.ts';
import { BoardError } from './board-error.tsx';
import style from './host-controls.module.css';

/**
 * Shorter than the minute in which the time is shown, so the text lags by about half a minute at
 * most.
 */
const CLOCK_MS = 30_000;

/** The code and the link by which anybody joins with just a name. */
export function BoardInvitePanel({ boardId, visitorMode }: { boardId: string; visitorMode: VisitorMode }) {
  const toast = useToast();
  /** The browser does not let the page copy. */
  const [isByHand, setIsByHand] = useState(false);
  const { data: state, error } = useSharing(boardId, visitorMode);
  // Settings name only what should change: `{ code: 'off' }` says nothing about the link.
  const change = useMutation({
    mutationFn: (settings: ShareSettings) => shareBoard(boardId, visitorMode, settings),
  });
  const copy = async (link: string) => {
    // Where the page is not a secure context, `navigator.clipboard` is undefined; the TypeError
    // ends in the same catch as a refused permission.
    try {
      await navigator.clipboard.writeText(link);
      toast(translate('Copied'));
    } catch {
      // Is not set back, so the field stays open and shows the new link after a change. It takes
      // the focus when it appears, which selects its text.
      setIsByHand(true);
      toast(translate('Copy did not work. Select it and copy by hand.'), 'error');
    }
  };
  // All buttons made here are disabled while a change is running, so two changes from this panel
  // do not overlap. Copying is built separately and stays available.
  const button = (label: string, settings: ShareSettings) => (
    <Button variant="secondary" size="sm" disabled={change.isPending} onClick={() => change.mutate(settings)}>
      {label}
    </Button>
  );
  return (
    <section className={style.part} aria-labelledby="board-invite">
      <h2 id="board-invite">{translate('Invite people')}</h2>
      <p>
        {translate('Anyone with the code or link joins with just a name.')} {translate('No account needed.')}
      </p>
      {state?.code && (
        <>
          <output className={style.code} aria-label={translate('Board code')}>
            {formatBoardCode(state.code)}
          </output>
          <p>
            {translate('People type it at {place}', { place: state.joinUrl.replace(/^https?:\/\//, '') })}
            {state.codeExpiresAt && (
              <>
                <br />
                <CodeLife key={state.codeExpiresAt} expiresAt={state.codeExpiresAt} />
              </>
            )}
          </p>
          <div className={style.buttons}>
            {button(translate('Renew code'), { code: 'renew' })}
            {button(translate('New code'), { code: 'new' })}
            {button(translate('Code off'), { code: 'off' })}
          </div>
        </>
      )}
      {state && (
        <div className={style.buttons}>
          {!state.code && button(translate('Make a code'), { code: 'new' })}
          {state.link ? (
            <>
              <Button variant="secondary" size="sm" onClick={() => void copy(state.link ?? '')}>
                {translate('Copy link')}
              </Button>
              {button(translate('New link'), { link: 'new' })}
              {button(translate('Link off'), { link: 'off' })}
            </>
          ) : (
            button(translate('Turn the link on'), { link: 'on' })
          )}
        </div>
      )}
      {isByHand && state?.link && (
        <TextField
          label={translate('Link')}
          readOnly
          autoFocus
          value={state.link}
          onFocus={({ target }) => target.select()}
        />
      )}
      <BoardError error={change.error ?? error} />
    </section>
  );
}

/**
 * The caller uses `expiresAt` as key, so a new expiry mounts a fresh clock instead of measuring
 * against an old `now`.
 */
function CodeLife({ expiresAt }: { expiresAt: string }) {
  // Passed as a function, so React calls it only for the first render.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS);
    return () => clearInterval(timer);
  }, []);
  const left = Date.parse(expiresAt) - now;
  if (left <= 0) return translate('This code has expired.');
  // Rounded down: 90 and a half minutes left give 1 h 30 min, and the last minute reads 0 h 0 min
  // until the time is up.
  const minutes = Math.floor(left / MINUTE_MS);
  return translate('Works for {h} h {m} min more.', { h: Math.floor(minutes / 60), m: minutes % 60 });
}
