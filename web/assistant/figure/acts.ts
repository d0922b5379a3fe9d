/** What the figure does now and then: it stretches when it first sees its person on a day, and spins after a cheer. */
import { useEffect, useState } from 'react';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { cheerTime, onCheer, stopCheer } from '../public/cheer.ts';

/**
 * In milliseconds, as handed to `setTimeout`. The names of the acts are taken from these keys, so
 * a new act cannot lack a length.
 */
export const figureActLengths = { stretch: 2600, spin: 1200 } as const;
export type FigureAct = keyof typeof figureActLengths;

/**
 * One key for each user, so people who share a device are each greeted.
 */
const greetedKey = (userId: string) => `varno.sibbo.greeted:${userId}`;
export const greetedDay = (userId: string): string | null => readFromDevice(greetedKey(userId));
export const markGreeted = (userId: string, day: string): void => keepOnDevice(greetedKey(userId), day);

/** By the device's clock: 2026-11-03. */
const localDay = (moment: number): string => {
  // The getters give local time, and months count from 0, hence the + 1. Padding keeps the form
  // fixed, which the comparison with the stored day relies on.
  const date = new Date(moment);
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-');
};

type Seen = { moment: number; greeted: string | null; cheersUntil: number; inCall: boolean };

/**
 * The order is the rule: a call silences everything, and a running cheer goes before the stretch.
 * The day is then not marked, so the stretch can still come at a later look.
 */
export function pickFigureAct({ moment, greeted, cheersUntil, inCall }: Seen): FigureAct | null {
  if (inCall) return null;
  if (cheersUntil > moment) return 'spin';
  return greeted === localDay(moment) ? null : 'stretch';
}

export function useFigureAct(userId: string, inCall: boolean): FigureAct | null {
  const [act, setAct] = useState<FigureAct | null>(null);
  useEffect(() => {
    if (inCall) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      const moment = Date.now();
      const next = pickFigureAct({
        moment,
        greeted: greetedDay(userId),
        cheersUntil: cheerTime(),
        inCall,
      });
      if (!next) return;
      // Only one figure spins, and only the first of a day stretches.
      if (next === 'spin') stopCheer();
      else markGreeted(userId, localDay(moment));
      // Otherwise an older timer would end the new act: a spin begun 2000 ms into a stretch would
      // stop after 600 ms instead of 1200.
      clearTimeout(timer);
      setAct(next);
      timer = setTimeout(() => setAct(null), figureActLengths[next]);
    };
    // Looks once at the start, for the greeting or a cheer already under way, and afterwards at
    // each cheer.
    look();
    const stopListening = onCheer(look);
    return () => {
      stopListening();
      clearTimeout(timer);
      setAct(null);
    };
  }, [userId, inCall]);
  // The effect clears `act` only after a render, so this hides it in the very render in which a
  // call begins.
  return inCall ? null : act;
}
