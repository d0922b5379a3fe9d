/**
 * What the person does with reactions shows at once. Until the server has it, it lies over whatever the page reads of the
 * message meanwhile; of several presses on one emoji the last counts.
 */
import type { ChatMessage, ChatReaction } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { plainEmoji } from '#shared/vocabulary/chat.ts';
import { createStore } from '#web/foundation/store.ts';
import { showMessage } from '../data/loaded-messages.ts';
import { addReaction, type ReactionKey, removeReaction } from './queries.ts';

/** Of one message, by `plainEmoji`. */
type Wished = ReadonlyMap<string, ReactionKey & { isOn: boolean }>;

/**
 * By message id. The maps are replaced, not changed in place: `useSyncExternalStore` compares by
 * identity, so `wishesFor` has to return the same object until that message's wishes change.
 */
const wishes = createStore<ReadonlyMap<string, Wished>>(new Map());
export const subscribeWishes = wishes.subscribe;
export const wishesFor = (messageId: string): Wished | undefined => wishes.get().get(messageId);

/**
 * `null` withdraws the wish. With its last wish the message's entry goes too, and `wishesFor`
 * gives undefined again.
 */
function wish(messageId: string, key: ReactionKey, isOn: boolean | null): void {
  const own = new Map(wishesFor(messageId));
  if (isOn === null) own.delete(plainEmoji(key.emoji));
  else own.set(plainEmoji(key.emoji), { ...key, isOn });
  wishes.set((old) => {
    const all = new Map(old);
    if (own.size > 0) all.set(messageId, own);
    else all.delete(messageId);
    return all;
  });
}

/**
 * Message and emoji pairs that have a request running, so that there is one at a time for each.
 */
const underway = new Set<string>();

/** Fails when the server refuses: the message is then as it was. */
export async function setReaction({ id }: ChatMessage, key: ReactionKey, isOn: boolean): Promise<void> {
  wish(id, key, isOn);
  const name = `${id} ${plainEmoji(key.emoji)}`;
  // The running call picks up the new wish. This one resolves at once, and a refusal reaches only
  // the first caller.
  if (underway.has(name)) return;
  underway.add(name);
  try {
    await bringToServer(id, key);
  } finally {
    underway.delete(name);
    wish(id, key, null);
  }
}

/**
 * On, then off during the POST, sends a DELETE next. On, off and on again during it ends with that
 * one POST.
 */
async function bringToServer(id: string, key: ReactionKey): Promise<void> {
  const wanted = () => wishesFor(id)?.get(plainEmoji(key.emoji))?.isOn;
  const sent = wanted();
  const answer = await (sent ? addReaction : removeReaction)(id, key);
  if (wanted() === sent) showMessage(answer);
  else await bringToServer(id, key);
}

export function withWishes(
  reactions: readonly ChatReaction[],
  wished: Wished | undefined,
  me: NamedPerson,
): readonly ChatReaction[] {
  if (!wished) return reactions;
  const shown = [...reactions];
  for (const [plain, { isOn, ...key }] of wished) {
    const place = shown.findIndex(({ emoji }) => plainEmoji(emoji) === plain);
    // For a `place` of -1 this is undefined, and an empty entry stands in.
    const found = shown[place] ?? { ...key, count: 0, mine: false, people: [] };
    // What was read may already contain the wish; counting it again would turn 2 into 3.
    if (found.mine === isOn) continue;
    const others = found.people.filter(({ membershipId }) => membershipId !== me.membershipId);
    const changed = {
      ...found,
      mine: isOn,
      count: found.count + (isOn ? 1 : -1),
      people: isOn ? [...others, me] : others,
    };
    // A count of 1 taken back becomes 0, and the reaction disappears.
    if (place === -1) shown.push(changed);
    else if (changed.count > 0) shown[place] = changed;
    else shown.splice(place, 1);
  }
  return shown;
}
