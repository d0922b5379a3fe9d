/*
 * Gathers the places that a share can go to in one organization, together with the function that
 * sends there. For the current organization they come from the app's own sidebar and people data,
 * for another from a session fetched for it and a sidebar query that uses its token. Callers get
 * the same shape either way, and a null sending tells them to wait.
 */
import { useQuery } from '@tanstack/react-query';
import type { SpeedDialPerson } from '#shared/records/chat.ts';
import { buildShareTargets, type ShareTarget } from '#web/chat/public/share-targets.ts';
import { useSpeedDialPeople } from '#web/chat/public/speed-dial.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { type Sending, sendingHere, sendingWith, shareSessionQuery, shareSidebarQuery } from './queries.ts';

type Places = {
  targets: readonly ShareTarget[];
  suggested: readonly SpeedDialPerson[];
  people: readonly MentionPerson[];
  ownId: string | undefined;
  /** Null while they load. */
  sending: Sending | null;
  error: unknown;
};

/**
 * One shared array, so the default keeps its identity from render to render.
 */
const NOBODY: readonly SpeedDialPerson[] = [];

/** Where the person can send in an organization: the one at work here, or another of theirs. */
export function usePlaces(organizationId: string): Places {
  const { me } = useMe();
  const isHere = organizationId === me.organization?.id;
  const here = usePlacesHere();
  // Hooks must run in the same order on each render, so this one is called for the current
  // organization too and merely switched off.
  const session = useQuery({ ...shareSessionQuery(organizationId), enabled: !isHere });
  const token = isHere ? undefined : session.data;
  const there = useQuery(shareSidebarQuery(organizationId, token));
  if (isHere) return here;
  const { side, people = [], ownId, suggested = NOBODY } = there.data ?? {};
  // A session error comes first. A sidebar error counts only while there is no data, so a failed
  // refresh does not hide places that are already listed.
  return {
    targets: buildShareTargets(side, people, ownId),
    suggested,
    people,
    ownId,
    sending: side && token ? sendingWith(token) : null,
    error: session.error ?? (there.data ? null : there.error),
  };
}

function usePlacesHere(): Places {
  const ownId = useMe().me.membership?.id;
  const side = useChatSidebar();
  const people = usePeople();
  const { data: suggested = NOBODY } = useSpeedDialPeople();
  // Sending waits for both the sidebar and the people, and an error of either counts only while
  // its own data is absent.
  return {
    targets: buildShareTargets(side.data, people.data ?? [], ownId),
    suggested,
    people: people.data ?? [],
    ownId,
    sending: side.data && people.data ? sendingHere : null,
    error: (side.data ? null : side.error) ?? (people.data ? null : people.error),
  };
}
