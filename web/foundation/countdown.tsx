/** Seconds until an e-mail goes. All that show them change in the same moment. */
import { useEffect, useState } from 'react';
import text from './look/text.module.css';
import { translate } from './words.ts';

/** Whole seconds, never below 0. `time` is in milliseconds. */
export const secondsUntil = (time: number, now = Date.now()): number =>
  Math.max(0, Math.ceil((time - now) / 1000));

export function useSecondsUntil(time: number, isTicking = true): number {
  const [now, setNow] = useState(Date.now);
  const left = secondsUntil(time, now);
  useEffect(() => {
    if (!isTicking || left === 0) return undefined;
    const next = time - (left - 1) * 1000;
    // A timer may ring a little early.
    const timer = setTimeout(() => setNow(Math.max(next, Date.now())), next - Date.now());
    return () => clearTimeout(timer);
  }, [isTicking, time, left]);
  return left;
}

/** 1:05 */
export const minutesText = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

/** The same for what may last longer: 1:02:05 */
export function hoursText(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  if (hours === 0) return minutesText(seconds);
  return `${hours}:${minutesText(seconds % 3600).padStart(5, '0')}`;
}

type SendingInProps = {
  email: string;
  until: number;
  /** Where the toast itself has no way back. */
  undoOnTicket?: boolean;
};

/** For toasts. */
export function SendingIn({ email, until, undoOnTicket = false }: SendingInProps) {
  const secs = useSecondsUntil(until);
  const [first] = useState(secs);
  const words = (seconds: number) =>
    undoOnTicket
      ? translate('Sending to {email} in {secs} s. Undo on the ticket if you need to.', {
          email,
          secs: seconds,
        })
      : translate('Sending to {email} in {secs} s', { email, secs: seconds });
  return (
    <>
      {/* Read out once, not each second. */}
      <span className={text.hidden}>{words(first)}</span>
      <span aria-hidden="true">{words(secs)}</span>
    </>
  );
}
