/** People who follow a presentation: by its code or link, or as members by the card on a message that they read. */
import { randomBytes } from 'node:crypto';
import { accountOfToken, type Member } from '#server/core/accounts.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { notFound } from '#server/core/refusal.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { callerAddress, networkOf } from '#server/core/requests/callers.ts';
import {
  checked,
  type Finder,
  openRoute,
  refuseOtherSites,
  route,
  sessionToken,
} from '#server/core/routes.ts';
import { unseal } from '#server/core/secrets.ts';
import { strangersTurn } from '#server/core/turns.ts';
import { wrongCodes } from '#server/core/wrong-codes.ts';
import { readsCard } from '#server/domains/chat/public/cards.ts';
import { answerPresented } from '#server/domains/files/public/presenting.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type {
  PresentationInfo,
  PresentationJoin,
  PresentationViewer,
} from '#shared/records/presentations.ts';
import { roomSignalsRule } from '#shared/rules/media-rooms.ts';
import { joinPresentationRule } from '#shared/rules/presentations.ts';
import { isJoinCode } from '#shared/vocabulary/presentation-model.ts';
import { memberIdentity } from '#shared/vocabulary/presentations.ts';
import { type PresentationRow, presentationWhere, wasCode } from './presentations.ts';
import { comeIn, openRoomStream, passSignals, placeOfKey, ROOM_PATH } from './room.ts';
import { firstSight, OVER, stateAnswer } from './states.ts';

/** A member who came by a card. */
type Viewer = { membershipId: string; sessionId: string };
/**
 * The viewer is there only if the key was that of a member; a code or the link leaves it out.
 */
type Followed = { presentation: PresentationRow; viewer?: Viewer | undefined };

/** By the key of its link, or that of a member. */
function followedWith(key: string): Followed | undefined {
  // The tables hold only hashes, so the key is hashed once and looked for as a link first, then as
  // a member's key.
  const hash = hashOf(key);
  const linked = presentationWhere(sql`linkHash = ${hash}`);
  if (linked) return { presentation: linked };
  const viewer = get<Viewer & { presentationId: string }>(
    sql`select * from presentationViewers where keyHash = ${hash}`,
  );
  // A member's key alone is not enough: if its presentation is not found, the answer is undefined
  // as for an unknown key.
  const presentation = viewer && presentationWhere(sql`id = ${viewer.presentationId}`);
  return presentation && { presentation, viewer };
}

/** A whole hall joins from one network, and some mistype. */
const wrong = wrongCodes(100, 60_000);

/** By a code too. Only wrong ones count: right ones come by the hundred. */
function joinedWith(key: string, request: Request): Followed {
  const network = networkOf(callerAddress(request) ?? '');
  const isCode = isJoinCode(key);
  // This comes before the lookup, so a network with too many wrong tries is refused even with a
  // right code, and learns nothing from the answer. Keys that do not look like codes skip it, so
  // links go on working there.
  if (isCode) wrong.refuseGuessing(network);
  const presentation = isCode && presentationWhere(sql`codeHash = ${hashOf(key)}`);
  const found = presentation ? { presentation } : followedWith(key);
  if (found) return found;
  // A code that was right once is not counted. Otherwise a hall that comes back after the end
  // would use up the tries of its own network.
  if (isCode && !wasCode(key)) wrong.note(network);
  throw notFound(OVER);
}

/** The address of their page may be passed on, and must not let somebody else in under their name. */
const isTheirs = ({ sessionId }: Viewer, request: Request): boolean =>
  accountOfToken(sessionToken(request) ?? '')?.sessionId === sessionId;

const nameOf = ({ organizationId }: PresentationRow, membershipId: string): string =>
  namedMembers(organizationId, [membershipId])[0]?.name ?? '';

/**
 * The session is null for those who come without a member's key, or with one that is not theirs.
 */
type Joining = { key: string; identity: string; name: string; sessionId: string | null };

/**
 * The key goes only into the addresses; comeIn gets the identity, name and session. Without a
 * place in the room the answer has no live part, but they still get the file and the state, and
 * can follow by those.
 */
async function joinFor(
  { id, title }: PresentationRow,
  { key, ...person }: Joining,
): Promise<PresentationJoin> {
  const live = await comeIn(id, person);
  return {
    title,
    fileUrl: `/api/p/${key}/file`,
    stateUrl: `/api/p/${key}/state`,
    ...firstSight(id),
    ...(live && { live }),
  };
}

/** Whoever reads a message with its card, guests too, and the presenter. */
const followable: Finder<PresentationRow> = (id, member) => {
  const presentation = presentationWhere(sql`id = ${id}`);
  const isTheirs = presentation?.presenterId === member.membershipId;
  // Whoever may not see it gets the same 404 as for an id that does not exist.
  if (presentation && (isTheirs || readsCard(member, { name: 'presentation', recordId: id })))
    return presentation;
  throw notFound(OVER);
};

/**
 * Each call makes a new key and a new row, so a member may hold several. The identity comes from
 * the membership, and is therefore the same with each of them.
 */
async function joinByCard(presentation: PresentationRow, member: Member): Promise<PresentationViewer> {
  const { membershipId, sessionId } = member;
  const key = newKey();
  const viewer = { presentationId: presentation.id, membershipId, sessionId };
  // Only the hash is stored, so the key cannot be had again after this answer. The row comes
  // before joining, since the addresses in the answer work only once it is there.
  write(() => insert('presentationViewers', { ...viewer, keyHash: hashOf(key) }));
  const name = nameOf(presentation, membershipId);
  const identity = memberIdentity(membershipId);
  return { key, name, join: await joinFor(presentation, { key, identity, name, sessionId }) };
}

const roomRoute = keyedRoutes(ROOM_PATH, placeOfKey);

export const followingRoutes = [
  route(
    'POST',
    '/presentations/:presentation/viewer',
    { can: 'everyone', guests: true, sees: { presentation: followable } },
    ({ presentation, member }) => joinByCard(presentation, member),
  ),

  openRoute('GET', '/api/p/:key', async (request, { key }): Promise<PresentationInfo> => {
    await strangersTurn();
    const { presentation } = joinedWith(key, request);
    return { title: presentation.title, presenter: nameOf(presentation, presentation.presenterId) };
  }),
  openRoute('POST', '/api/p/:key/join', async (request, { key }): Promise<PresentationJoin> => {
    await strangersTurn();
    refuseOtherSites(request);
    // The body is checked before the key is looked up, so a malformed one never counts as a wrong
    // code.
    const { name } = checked(joinPresentationRule, await readJson(request));
    const { presentation, viewer } = joinedWith(key, request);
    // With a member's key and the same session they keep their identity, and the name they sent is
    // ignored in favour of that in the team. With another session the key still lets them in, but
    // as a stranger under the name they typed.
    if (viewer && isTheirs(viewer, request)) {
      const { membershipId, sessionId } = viewer;
      const identity = memberIdentity(membershipId);
      return joinFor(presentation, { key, identity, name: nameOf(presentation, membershipId), sessionId });
    }
    // Codes are guessed at, and members leave the team: those who have come depend on neither.
    const linkKey = unseal(presentation.link) ?? key;
    // Nine random bytes give 12 characters. They are drawn anew for each join, so a stranger who
    // loads the page again is somebody new in the room.
    const identity = `g-${randomBytes(9).toString('base64url')}`;
    return joinFor(presentation, { key: linkKey, identity, name, sessionId: null });
  }),
  openRoute('GET', '/api/p/:key/file', async (request, { key }) => {
    await strangersTurn();
    // Not joinedWith: a code does not open the file, only the key of a link or a member does. An
    // unknown key and a presentation without a file get the same answer.
    const fileId = followedWith(key)?.presentation.fileId;
    if (!fileId) throw notFound(OVER);
    return answerPresented(request, fileId);
  }),
  openRoute('GET', '/api/p/:key/state', async (request, { key }) => {
    await strangersTurn();
    // Looked up at each request, so following stops with the next one after the key or the
    // presentation is gone.
    const followed = followedWith(key);
    if (!followed) throw notFound(OVER);
    return stateAnswer(followed.presentation.id, request);
  }),

  roomRoute('GET', '', {}, () => ({})),
  roomRoute('GET', '/signals', {}, ({ person, request }) => openRoomStream(person, request)),
  roomRoute('POST', '/signals', { body: roomSignalsRule }, ({ person, body }) =>
    passSignals(person, body.to, body.signals),
  ),
];
