import { LeftWords } from '#web/foundation/compose/left-words.tsx';
import { useMe } from '#web/foundation/me.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import type { WritingPlace } from '../data/pending-message.ts';
import { emptyBox, unsentMessage } from './unsent-message.ts';

/** Where the composer has gone from under its writer's hands: what they had typed in it. */
export function LeftMessage(place: Omit<WritingPlace, 'writerId'>) {
  const writerId = useMe().me.membership?.id ?? '';
  const store = unsentMessage({ writerId, ...place });
  return <LeftWords text={useStorePart(store, ({ text }) => text)} onDiscard={() => void emptyBox(store)} />;
}
