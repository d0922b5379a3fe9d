/** Sibbo in calls, for people who are signed in, whichever organization they work in meanwhile. */
import { accountRoute } from '#server/core/routes.ts';
import {
  addSibboRule,
  heardPieceHeaders,
  listenBeatRule,
  listenSessionRule,
  pauseSibboRule,
  pressedRule,
} from '#shared/rules/meetings.ts';
import { takeHeard } from './heard.ts';
import { addSibbo, announced, beat, endSibbo, listen, markSibbo, pauseSibbo, resumeSibbo } from './life.ts';
import { callPlace } from './places.ts';
import { stateFor } from './presence.ts';

const sees = { call: callPlace };

export const listeningRoutes = [
  accountRoute('GET', '/calls/:call/sibbo', { sees }, ({ call }) => stateFor(call)),
  accountRoute('POST', '/calls/:call/sibbo', { sees, body: addSibboRule }, ({ call, body }) =>
    addSibbo(call, body),
  ),
  accountRoute('POST', '/calls/:call/sibbo/pause', { sees, body: pauseSibboRule }, ({ call, body }) =>
    pauseSibbo(call, body),
  ),
  accountRoute('POST', '/calls/:call/sibbo/resume', { sees }, ({ call }) => resumeSibbo(call)),
  accountRoute('POST', '/calls/:call/sibbo/mark', { sees }, ({ call }) => markSibbo(call)),
  accountRoute('POST', '/calls/:call/sibbo/end', { sees, body: pressedRule }, ({ call, body }) =>
    endSibbo(call, body.ago),
  ),
  accountRoute('POST', '/calls/:call/sibbo/listen', { sees }, ({ call }) => listen(call)),
  accountRoute('POST', '/calls/:call/sibbo/announced', { sees, body: listenSessionRule }, ({ call }) =>
    announced(call),
  ),
  accountRoute('POST', '/calls/:call/sibbo/beat', { sees, body: listenBeatRule }, ({ call, body }) =>
    beat(call, body),
  ),
  accountRoute(
    'POST',
    '/calls/:call/sibbo/audio',
    { sees, headers: heardPieceHeaders },
    ({ call, headers, request }) => takeHeard(call, headers, request),
  ),
];
