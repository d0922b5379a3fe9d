/** The places to which somebody can send what they pass on: a message, files, an invitation. */
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { conversationTitle, newestFirst } from '#web/foundation/chat-sidebar.tsx';
import { byName } from '#web/foundation/name-order.ts';
import { translate } from '#web/foundation/words.ts';
import { openDirect } from '../channels/queries.ts';

export type ShareTarget = { key: string; label: string } & (
  | { kind: 'self' }
  | { kind: 'conversation'; conversation: Conversation }
  /** Somebody with whom the person has no conversation yet. */
  | { kind: 'person'; person: NamedPerson }
);

/** Notes to self, conversations by their newest message, people by name. */
export function buildShareTargets(
  side: ChatSidebar | undefined,
  people: readonly NamedPerson[],
  ownId: string | undefined,
): ShareTarget[] {
  if (!side) return [];
  const talks = side.direct.filter(({ kind }) => kind === 'direct');
  const met = new Set([ownId, ...talks.flatMap(({ members }) => members.map((one) => one.membershipId))]);
  const hasNotes = side.direct.some(({ self }) => self);
  return [
    ...(hasNotes ? [] : [{ key: 'self', kind: 'self', label: translate('You (notes to self)') } as const]),
    ...newestFirst([...side.channels, ...side.direct])
      // In some one can only read.
      .filter(({ can }) => can.post)
      .map((conversation) => ({
        key: conversation.id,
        kind: 'conversation' as const,
        label: conversation.self ? translate('You (notes to self)') : conversationTitle(conversation),
        conversation,
      })),
    ...byName(people)
      .filter(({ membershipId }) => !met.has(membershipId))
      .map(({ membershipId, name }) => ({
        key: personKey(membershipId),
        kind: 'person' as const,
        label: name,
        person: { membershipId, name },
      })),
  ];
}

export const personKey = (membershipId: string): string => `person:${membershipId}`;

/** `words` in lower case. A group is also found by the people in it. */
export const shareTargetMatches = (target: ShareTarget, words: string): boolean =>
  [
    target.label,
    ...(target.kind === 'conversation' ? target.conversation.members.map(({ name }) => name) : []),
  ].some((name) => name.toLowerCase().includes(words));

/** Where to post. `open` begins the conversation with some people; with nobody, the notes to oneself. */
export async function resolveShareTarget(
  target: ShareTarget,
  open: (membershipIds: readonly string[]) => Promise<Conversation> = openDirect,
): Promise<Conversation> {
  if (target.kind === 'conversation') return target.conversation;
  return open(target.kind === 'self' ? [] : [target.person.membershipId]);
}
