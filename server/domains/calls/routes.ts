/** Calls for people who are signed in, whichever organization they work in meanwhile. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql, update, write } from '#server/core/database.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { presentedBoard } from '#server/domains/boards/public/in-calls.ts';
import { conversationOf } from '#server/domains/chat/public/conversation.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { answerPresented, prepareToPresent } from '#server/domains/files/public/presenting.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import type {
  Call,
  CallBeat,
  LiveCall,
  PresentAnswer,
  RingablePeople,
  ScreenAnswer,
} from '#shared/records/calls.ts';
import type { Conversation } from '#shared/records/chat.ts';
import {
  callHeartbeatRule,
  callOfConversationRule,
  callSoundRule,
  callVideoRule,
  holdCallRule,
  type JoinCall,
  joinCallRule,
  leaveCallRule,
  mergeCallRule,
  newCallRule,
  type PresentInCall,
  presentedFileQuery,
  presentInCallRule,
  ringPeopleRule,
} from '#shared/rules/calls.ts';
import { MOST_IN_CALL } from '#shared/vocabulary/calls.ts';
import { needToBeIn, needToDecide, type Reached, reachableCall, readsConversationOf } from './access.ts';
import { noteBeat } from './beats.ts';
import { callIn, callRow, personIn, presentingIn, settle } from './calls.ts';
import { isInOnAnotherDevice } from './devices.ts';
import {
  holdCall,
  joinCall,
  leaveCall,
  mergeCalls,
  present,
  ringPeople,
  startCall,
  stopPresenting,
  stopRinging,
} from './life.ts';
import { liveAccess, screenAccess } from './live-access.ts';
import { change } from './minding.ts';
import { beatFor, callFor } from './record.ts';

/** Of larger channels people are asked whom they want to ring. */
const MOST_RUNG_UNASKED = 10;

/**
 * Resolves `:call` in the path for each route that names it, so their handlers get the call's row
 * together with the member as whom this account reaches it.
 */
const sees = { call: reachableCall };

export const callRoutes = [
  route('GET', '/calls', { guests: true, query: callOfConversationRule }, ({ member, query }): LiveCall => {
    const { id } = conversationOf(member, query.conversationId);
    // The index runningCalls allows one unfinished call for each conversation, so there is at most
    // one to find.
    const running = callIn(id);
    return { call: running ? callFor(member, running.id) : null };
  }),
  route('GET', '/calls/ringable', { query: callOfConversationRule }, ({ member, query }): RingablePeople => {
    // `all` follows the same rule as starting a call without `ring`, so the page knows beforehand
    // whether everyone would be rung.
    const conversation = conversationOf(member, query.conversationId);
    return { all: ringsAll(conversation), people: othersIn(conversation, member) };
  }),
  route('POST', '/calls', { can: 'chat.use', body: newCallRule }, ({ member, body }) => {
    const conversation = conversationOf(member, body.conversationId);
    needToCall(conversation);
    const others = othersIn(conversation, member).map(({ membershipId }) => membershipId);
    // One's own id is refused too, as it is not among the others. This happens before anything is
    // written.
    if (body.ring?.some((id) => !others.includes(id))) {
      throw new Refusal(422, 'invalid', 'Someone you chose is not in this conversation any more.', ['ring']);
    }
    // Only a missing `ring` falls back to everyone; an empty list stays empty and rings nobody.
    // The list is cut at one below the limit, because the caller takes a place too.
    const ring = body.ring ?? (ringsAll(conversation) ? others.slice(0, MOST_IN_CALL - 1) : []);
    // Starting is handed over as a function, so that it runs in the same write as joining.
    return comeInto(member, () => startCall(member, conversation.id, ring), body);
  }),

  accountRoute('GET', '/calls/:call', { sees }, ({ call: { call, member } }) => callFor(member, call.id)),
  accountRoute(
    'POST',
    '/calls/:call/join',
    { sees, body: joinCallRule },
    ({ call: { call, member }, body }) => comeInto(member, () => call.id, body),
  ),
  accountRoute(
    'POST',
    '/calls/:call/leave',
    { sees, body: leaveCallRule },
    ({ call: { call, member }, body }) => {
      // A page that could not connect must not take the person out of the call on another device.
      const isElsewhere = isInOnAnotherDevice(call.id, member);
      // Leaving a call that has ended does nothing either, so a late request is no error.
      if (call.endedAt !== null || isElsewhere) return;
      change(() => leaveCall(call, member.membershipId, body.hangUp === true));
    },
  ),
  accountRoute('POST', '/calls/:call/decline', { side: 'push', sees }, ({ call: { call, member } }) => {
    const person = personIn(call.id, member.membershipId);
    // A refusal that comes after the person has joined or stopped ringing changes nothing.
    if (person?.state === 'ringing') change(() => stopRinging(call, person, true));
  }),
  accountRoute(
    'POST',
    '/calls/:call/heartbeat',
    { sees, body: callHeartbeatRule },
    ({ call: { call, member } }): CallBeat => {
      // The beat counts only for someone who is in a running call. Everyone else still gets an
      // answer, and learns from `ended` that it is over.
      const isIn = call.endedAt === null && personIn(call.id, member.membershipId)?.state === 'joined';
      if (isIn) noteBeat(call.id, member.membershipId);
      return beatFor(call.id, member.membershipId);
    },
  ),
  accountRoute(
    'POST',
    '/calls/:call/hold',
    { sees, body: holdCallRule },
    ({ call: { call, member }, body }) => {
      if (call.endedAt === null) change(() => holdCall(call, member.membershipId, body.on));
    },
  ),
  accountRoute(
    'POST',
    '/calls/:call/merge',
    { sees, body: mergeCallRule },
    ({ account, call, body }): Call => {
      // `from` is the call that goes into the one in the path. It passes the same check as the
      // path's call, so the account must be able to reach both.
      const from = reachableCall(body.from, account, {});
      const { organizationId, id } = call.call;
      needToDecide(call);
      // Asked again, because the first answer was lost.
      if (from.call.mergedIntoId === id) return callFor(call.member, id);
      // Comes after the answer to a repeated request, which therefore does not depend on what the
      // person may still decide in the call that was merged away.
      needToDecide(from);
      // An account can reach calls of several organizations, so reaching both is not enough.
      // Merging a call into itself is refused here as well.
      if (from.call.organizationId !== organizationId || from.call.id === id) {
        throw new Refusal(422, 'invalid', 'These calls cannot be merged.', ['from']);
      }
      change(() => mergeCalls(call.member, call.call, from.call));
      return callFor(call.member, id);
    },
  ),
  accountRoute('POST', '/calls/:call/people', { sees, body: ringPeopleRule }, ({ call, body }): Call => {
    needToDecide(call);
    const { membershipId, organizationId } = call.member;
    needMembers(organizationId, body.membershipIds, 'membershipIds');
    // All checks stand before the write, so one guest who may not be called keeps the whole list
    // from being rung.
    needToKnowGuests(call, body.membershipIds);
    change(() => ringPeople(call.call, body.membershipIds, membershipId));
    return callFor(call.member, call.call.id);
  }),
  accountRoute(
    'POST',
    '/calls/:call/present',
    { sees, body: presentInCallRule },
    async ({ call, body }): Promise<PresentAnswer> => {
      needToBeIn(call);
      // Only files can need time. While the status is 'preparing' nothing is changed, and the file
      // appears only when a later request finds it ready.
      const status = body.kind === 'file' ? await prepareFile(call, body) : 'ready';
      if (status === 'ready') change(() => presentWhat(call, body));
      // Read again, because preparing may have taken a while and the write may have changed the
      // row. The earlier row serves only if the call is no longer there.
      const { presenting, changes } = callRow(call.call.id) ?? call.call;
      return { status, presenting: presentingIn({ presenting }), changes };
    },
  ),
  accountRoute(
    'GET',
    '/calls/:call/file',
    { sees, query: presentedFileQuery },
    ({ call, query, request }) => {
      needToBeIn(call);
      // Also to people who could not open it anywhere else.
      if (presentingIn(call.call)?.fileId === query.file) return answerPresented(request, query.file);
      // Also the answer when nothing is presented at all, since `fileId` is then undefined and
      // equals no requested id.
      throw notFound('This file is not presented any more.');
    },
  ),
  accountRoute('POST', '/calls/:call/screen', { sees }, async ({ call }): Promise<ScreenAnswer> => {
    needToBeIn(call);
    return { live: await screenAccess(call.call.id, call.member) };
  }),
  accountRoute('POST', '/calls/:call/sound', { sees, body: callSoundRule }, ({ call, body }) =>
    keepReport(call, { sound: JSON.stringify(body) }),
  ),
  accountRoute('POST', '/calls/:call/video', { sees, body: callVideoRule }, ({ call, body }) =>
    keepReport(call, { video: JSON.stringify(body) }),
  ),
];

/** Nobody shows others what they cannot read themselves. */
function prepareFile({ member }: Reached, { fileId }: PresentInCall): Promise<'ready' | 'preparing'> {
  // The file's id is optional in the request, as other kinds do without it, so it is needed only
  // here.
  if (fileId === undefined) throw new Refusal(422, 'invalid', 'Choose a file.', ['fileId']);
  return prepareToPresent(readableFile(fileId, member));
}

/** Part of a write. The person may have left while their file was made ready. */
function presentWhat(
  { call: { id }, member }: Reached,
  { kind, fileId, boardId, page = 0, pages, turns = page > 0 }: PresentInCall,
): void {
  // The row from the start of the request may be old by now: others can have presented something
  // or ended the call in the meantime. What follows decides by this fresh one.
  const call = callRow(id);
  if (!call) return;
  const { membershipId: by } = needToBeIn({ call, member });
  if (kind === null) {
    if (stopPresenting(id, by)) settle(id);
  } else if (kind === 'screen') present(call, { by, kind });
  else if (kind === 'file') {
    const now = presentingIn(call);
    // Both the person and the file must match. If Ann has gone on to another file, a late page of
    // the first one does not bring it back.
    const isTheirs = now?.by === by && now.fileId === fileId;
    // A page that is turned too late takes nobody's place.
    if (turns && !isTheirs) return;
    // The page is already shown, so a repeated request writes nothing.
    if (isTheirs && now.page === page) return;
    present(call, { by, kind, fileId, page, ...(pages !== undefined && { pages }) });
  } else {
    if (boardId === undefined) throw new Refusal(422, 'invalid', 'Choose a board.', ['boardId']);
    present(call, { by, kind, ...presentedBoard(member, boardId) });
  }
}

/** Whoever comes too late learns that the call has ended. */
async function comeInto(
  member: Member,
  call: () => string,
  { nativeAudio = false, deviceKey }: JoinCall,
): Promise<Call> {
  // Finding or starting the call and joining it are one write, so nobody can end the call between
  // the two. A call that has already ended is not joined and leaves the key null.
  const { id, key } = change(() => {
    const row = callRow(call());
    if (!row) throw new Error('There is no such call.');
    return { id: row.id, key: row.endedAt === null ? joinCall(member, row, deviceKey) : null };
  });
  // Read after the write, so the person already appears as joined.
  const seen = callFor(member, id);
  if (key === null) return seen;
  // Getting access is asynchronous and cannot be part of the write, so it follows it. The key is
  // handed out here, while the table keeps only its hash; a page needs it to come back as the same
  // one.
  return { ...seen, live: await liveAccess({ id, member, key, nativeAudio }), deviceKey: key };
}

/**
 * Counts the caller too: a channel of 10 rings everyone, one of 11 asks first. Other kinds of
 * conversation ring everyone whatever their size.
 */
const ringsAll = ({ kind, memberCount }: Conversation) =>
  kind !== 'channel' || memberCount <= MOST_RUNG_UNASKED;

const othersIn = ({ members }: Conversation, { membershipId: me }: Member) =>
  members
    .filter(({ membershipId }) => membershipId !== me)
    .map(({ membershipId, name }) => ({ membershipId, name }));

/**
 * The archive is checked first, so people get that reason even where they could not post anyway.
 * Tickets and conversations with oneself never have calls, whoever may post there.
 */
function needToCall({ kind, self, archived, can }: Conversation): void {
  if (archived) throw forbidden('This channel is archived.');
  if (can.post && kind !== 'ticket' && !self) return;
  throw forbidden('You cannot start a call here.');
}

/** They only know the people of their channels, and only those may learn of them. */
function needToKnowGuests({ call, member }: Reached, membershipIds: readonly string[]): void {
  // Picks out the guests. If Ben and the guest Gus are to be rung, only Gus is checked further.
  const guests = all<{ id: string }>(
    sql`select id from members where guest and id in ${anyOf(membershipIds)}`,
  );
  if (guests.length === 0) return;
  // Someone who is in the call without reading its conversation gets an empty list, so they cannot
  // ring any guest. Otherwise every guest must be a member of that conversation; one who is not
  // refuses the whole request.
  const here = readsConversationOf(member, call) ? conversationOf(member, call.conversationId).members : [];
  if (guests.every(({ id }) => here.some(({ membershipId }) => membershipId === id))) return;
  throw forbidden('Guests can only be called in their own channels.', ['membershipIds']);
}

/** What a device last told of its sound and its picture, for whoever looks for the cause of a bad call. */
function keepReport({ call, member }: Reached, report: { sound: string } | { video: string }): void {
  // Each report replaces the one before, and sound and video leave each other alone. Devices that
  // are gone keep their last report, and if none is left in the call nothing is written.
  write(() =>
    update(
      'callDevices',
      report,
      sql`callId = ${call.id} and membershipId = ${member.membershipId} and gone is null`,
    ),
  );
}
