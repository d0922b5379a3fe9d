/** On a phone, wide pictures are larger when it lies on its side. */
import { useEffect, useState } from 'react';
import { phoneCalls, tellPhone } from '../store/phone.ts';

export const canTurn = (): boolean => phoneCalls() !== undefined;

/** While the call fills the screen. `isWide`: there is something to see. Without that the phone stands upright. */
export function useTurning(isWide: boolean): { isTurned: boolean; turn: () => void } {
  const [wantsTurned, setTurned] = useState(false);
  const isTurned = wantsTurned && isWide;
  useEffect(() => {
    tellPhone((phone) => phone.setOrientation(isTurned ? 'landscape' : 'portrait'));
  }, [isTurned]);
  useEffect(() => () => tellPhone((phone) => phone.setOrientation('free')), []);
  return { isTurned, turn: () => setTurned(!isTurned) };
}
