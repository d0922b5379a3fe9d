/*
 * Shows the countdown that is kept on the board, or for hosts without one, a button that opens a
 * menu of lengths. The end time comes from the board store, so starting and stopping just send a
 * request, and the display changes once the board's timer does. One mutation is shared by the
 * running timer and the menu: a number of seconds starts a countdown, null removes it. The menu
 * stays open on a failure, with the error in it, and closes on success.
 */
import { useMutation } from '@tanstack/react-query';
import { Clock, X } from 'lucide-react';
import { type SubmitEvent, useEffect, useId, useRef, useState } from 'react';
import { minutesText } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { placeBeside } from '#web/foundation/ui/place-beside.ts';
import { useFloating } from '#web/foundation/ui/use-floating.ts';
import { translate } from '#web/foundation/words.ts';
import { boardRequest } from '../board-client.ts';
import { BoardError } from '../people/board-error.tsx';
import type { BoardStore } from '../store/board-store.ts';
import { useBoardState } from '../store/use-board-state.ts';
import style from './board-timer.module.css';

/** In minutes. */
const TIMER_CHOICES = [1, 2, 5, 10, 15];
/**
 * In minutes too. It stands in the field as a hint and is enforced on submit.
 */
const LONGEST = 120;
/**
 * Shorter than a second, so that the shown second changes soon after the real one.
 */
const TICK_MS = 250;
const LOW_MS = 10_000;

/**
 * Rounds up, so zero appears only when the time is really over: 59,001 ms count as 60 seconds and
 * 1 ms as 1. Times already past count as 0.
 */
export const formatTimeLeft = (ms: number): string => minutesText(Math.max(0, Math.ceil(ms / 1000)));

type Props = { store: BoardStore; boardKey: string; isHost: boolean };

/** One countdown for everybody on the board. Hosts start and stop it. */
export function BoardTimer({ store, boardKey, isHost }: Props) {
  const endsAt = useBoardState(store, ({ board }) => board?.timer?.endsAt);
  const set = useMutation({
    mutationFn: (seconds: number | null) => boardRequest(boardKey, '/timer', { body: { seconds } }),
  });
  // The end time is the key, so a countdown with another end mounts anew and starts from the
  // present time.
  if (endsAt) return <RunningTimer key={endsAt} endsAt={endsAt} isHost={isHost} set={set} />;
  return isHost ? <TimerMenu set={set} /> : null;
}

function RunningTimer({ endsAt, isHost, set }: { endsAt: string; isHost: boolean; set: Setting }) {
  const left = useTimeLeft(endsAt);
  const isNarrow = usePhoneLayout();
  // The countdown does not remove itself at zero. It says that time is up until the board's timer
  // is gone, and the host's button then sends the same null under another label.
  const isOver = left <= 0;
  const endLabel = isOver ? translate('Clear') : translate('Stop');
  return (
    <span className={style.running}>
      <span
        role="timer"
        aria-live="off"
        aria-label={translate('Time left')}
        className={classes(style.time, left <= LOW_MS && style.low)}
      >
        <Clock />
        {isOver ? translate("Time's up") : formatTimeLeft(left)}
      </span>
      {isHost && (
        <Button
          variant="ghost"
          size="sm"
          icon={isNarrow && <X />}
          aria-label={endLabel}
          disabled={set.isPending}
          onClick={() => set.mutate(null)}
        >
          {!isNarrow && endLabel}
        </Button>
      )}
    </span>
  );
}

function useTimeLeft(endsAt: string): number {
  // Date.now is handed over uncalled, so React calls it for the first render alone.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  // Taken from the clock at each tick instead of counted down, so late or dropped ticks add no
  // error. It goes below zero after the end.
  return Date.parse(endsAt) - now;
}

type Setting = {
  mutate: (seconds: number | null, then?: { onSuccess: () => void }) => void;
  reset: () => void;
  error: unknown;
  isPending: boolean;
};

function TimerMenu({ set }: { set: Setting }) {
  const [isOpen, setIsOpen] = useState(false);
  const id = useId();
  // The reset clears the error of a failed start, which would otherwise show again at the next
  // opening.
  const close = () => {
    setIsOpen(false);
    set.reset();
  };
  return (
    <>
      <Button
        variant="ghost"
        icon={<Clock />}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => (isOpen ? close() : setIsOpen(true))}
      >
        <span className={style.word}>{translate('Timer')}</span>
      </Button>
      {isOpen && <TimerChoices {...{ id, set, close }} />}
    </>
  );
}

function TimerChoices({ id, set, close }: { id: string; set: Setting; close: () => void }) {
  const ref = useRef<HTMLDivElement>(null);
  const [minutes, setMinutes] = useState('');
  useFloating(ref, (menu, button) => placeBeside(menu, button, { align: 'right', up: false }), close);
  useEffect(() => ref.current?.querySelector('button')?.focus(), []);
  // Closes on success alone, so that after a failure the choices and the error are still there.
  const start = (seconds: number) => set.mutate(seconds, { onSuccess: close });
  // The form has noValidate, so the limits are checked here. 1.5 becomes 90 seconds and 120
  // becomes 7200; an empty field counts as 0 and, like 0.5 or 121, starts nothing.
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    const typed = Number(minutes);
    if (typed >= 1 && typed <= LONGEST) start(Math.round(typed * 60));
  };
  // Closing takes the focused element away, so the focus first goes back to the button that opened
  // the menu. It is found by its aria-controls, which holds this menu's id.
  const leave = () => {
    document.querySelector<HTMLElement>(`[aria-controls="${id}"]`)?.focus();
    close();
  };
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape closes it
    <div
      ref={ref}
      id={id}
      role="dialog"
      aria-label={translate('Start a timer')}
      popover="manual"
      className={style.menu}
      onKeyDown={(event) => event.key === 'Escape' && leave()}
    >
      <div className={style.choices}>
        {TIMER_CHOICES.map((n) => (
          <Button
            key={n}
            variant="secondary"
            size="sm"
            disabled={set.isPending}
            onClick={() => start(n * 60)}
          >
            {translate('{n} min', { n })}
          </Button>
        ))}
      </div>
      <form className={style.own} noValidate onSubmit={submit}>
        <input
          type="number"
          inputMode="decimal"
          min={1}
          max={LONGEST}
          step="any"
          aria-label={translate('Minutes|timer')}
          placeholder={translate('Minutes|timer')}
          value={minutes}
          onChange={({ target }) => setMinutes(target.value)}
        />
        <Button type="submit" size="sm" disabled={set.isPending}>
          {translate('Start')}
        </Button>
      </form>
      <BoardError error={set.error} />
    </div>
  );
}
