/** What the presenter's page asks. */
import type { Member } from '#server/core/accounts.ts';
import { sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { prepareToPresent, speakerNotesOf } from '#server/domains/files/public/presenting.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { Presentation, PresentationBeat } from '#shared/records/presentations.ts';
import {
  newPresentationRule,
  openMicRule,
  presentationHeartbeatRule,
  presentationSpeakerRule,
  presentationStateRule,
} from '#shared/rules/presentations.ts';
import { kindFromName, presentableKinds } from '#shared/vocabulary/files.ts';
import { presenterIdentity } from '#shared/vocabulary/presentations.ts';
import {
  endPresentation,
  hearPresenter,
  ownPresentation,
  type PresentationRow,
  startPresentation,
} from './presentations.ts';
import { changeSpeaking, comeIn, tellSpeakersAgain } from './room.ts';
import { openedTo, withWordOn } from './speaking.ts';
import { keepState, stateOf } from './states.ts';

/** Some hundred strokes on each of many slides. */
const LARGEST_STATE = 8 * 1024 * 1024;

/**
 * Routes that take this get their row through `ownPresentation`, which matches only a presentation
 * that still runs and whose presenter is the same user.
 */
const sees = { presentation: ownPresentation };

export const presentingRoutes = [
  route(
    'POST',
    '/presentations',
    { can: 'everyone', body: newPresentationRule },
    async ({ member, body }) => {
      const file = readableFile(body.fileId, member);
      // The kind comes from the file's name, and is checked before any work goes into preparing
      // the file.
      if (!presentableKinds.includes(kindFromName(file.name))) {
        throw new Refusal(422, 'invalid', 'This file cannot be presented.', ['fileId']);
      }
      // Nothing is stored until the file is ready, so a page that is told to wait can ask again
      // without leaving a half-begun presentation behind.
      if ((await prepareToPresent(file)) === 'preparing') {
        throw new Refusal(409, 'preparing', 'This file is being made ready.');
      }
      const { id, linkKey } = write(() => startPresentation(member, file));
      // This stays outside the write above, because `comeIn` is awaited and may open a write of
      // its own.
      const started = await presentationFor(member, ownPresentation(id, member));
      // The row keeps the key only sealed and hashed, so the link is built from the plain one
      // returned by the start.
      return { ...started, link: `${settings.url}/p/${linkKey}` };
    },
  ),
  route('GET', '/presentations/:presentation', { sees }, ({ member, presentation }) => {
    // They go on, perhaps in its last minute.
    write(() => hearPresenter(sql`id = ${presentation.id}`));
    return presentationFor(member, presentation);
  }),
  route(
    'PUT',
    '/presentations/:presentation/state',
    { can: 'everyone', sees, body: presentationStateRule, maxBytes: LARGEST_STATE },
    ({ presentation: { id }, body }) => write(() => keepState(id, body)),
  ),
  route(
    'POST',
    '/presentations/:presentation/heartbeat',
    { can: 'everyone', sees, body: presentationHeartbeatRule },
    ({ presentation: { id } }): PresentationBeat => {
      // `endWhenAlone` counts from `heardAt`: if it wakes when a quarter of the allowed absence
      // has passed since the last beat, it schedules itself again for the other three quarters.
      write(() => hearPresenter(sql`id = ${id}`));
      // Not awaited: the beat is answered even when the media service is slow or fails, and the
      // next beat tries again.
      tellSpeakersAgain(id);
      return { ended: false };
    },
  ),
  route(
    'POST',
    '/presentations/:presentation/speakers',
    { can: 'everyone', sees, body: presentationSpeakerRule },
    ({ presentation: { id }, body: { identity, allow } }) =>
      changeSpeaking(id, (now) => withWordOn(now, identity, allow)),
  ),
  route(
    'POST',
    '/presentations/:presentation/open-mic',
    { can: 'everyone', sees, body: openMicRule },
    ({ presentation: { id }, body: { on } }) => changeSpeaking(id, (now) => openedTo(now, on)),
  ),
  route('DELETE', '/presentations/:presentation', { can: 'everyone', sees }, ({ presentation: { id } }) =>
    write(() => endPresentation(id)),
  ),
];

/**
 * Each call takes the presenter's place anew. Without LiveKit the place held before is marked as
 * moved, so a second page displaces the first.
 */
async function presentationFor(
  { organizationId, membershipId, sessionId }: Member,
  { id, fileId, code, startedAt, openMic: isOpen }: PresentationRow,
): Promise<Presentation> {
  const name = namedMembers(organizationId, [membershipId])[0]?.name ?? '';
  // The presenter is exempt from the limit on followers, so a full room does not turn them away.
  const live = await comeIn(id, { identity: presenterIdentity, name, sessionId });
  const notes = speakerNotesOf(fileId ?? '');
  // Who may speak is known here, whatever a page could still save of it.
  const { openMic: _, ...state } = stateOf(id);
  // The row decides on the open microphone: with 0 there, a saved state that says `openMic: true`
  // goes out without it; with 1 it is set, whatever was saved.
  return {
    id,
    code: unseal(code) ?? '',
    live,
    liveAvailable: true,
    startedAt,
    state: { ...state, ...(isOpen === 1 && { openMic: true }) },
    ...(notes && { notes }),
  };
}
