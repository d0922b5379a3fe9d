/** For areas in which something goes on that belongs to a call. */
import { callRow, peopleOf, tellPeople } from '../calls.ts';

export { needToBeIn, needToDecide, reachableCall, readsConversationOf } from '../access.ts';
export { letAssistantIn, takeAssistantOut } from '../assistant.ts';
export { callRow, personIn } from '../calls.ts';

/** Part of a write: everybody in the call reads again what belongs to it. */
export function tellCall(callId: string): void {
  const call = callRow(callId);
  if (!call || call.endedAt !== null) return;
  tellPeople(
    call,
    peopleOf(callId).filter(({ state }) => state === 'joined'),
    'changed',
  );
}
