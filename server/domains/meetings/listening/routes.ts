/** Sibbo in calls and presentations, for people who are signed in, whichever organization they work in meanwhile. */
import { accountRoute } from '#server/core/routes.ts';
import {
  addSibboRule,
  heardPieceHeaders,
  listenBeatRule,
  listenSessionRule,
  pauseSibboRule,
  pressedRule,
  resumeSibboRule,
} from '#shared/rules/meetings.ts';
import { takeHeard } from './heard.ts';
import { announced, beat, endSibbo, listen, markSibbo, pauseSibbo, resumeSibbo } from './life.ts';
import { callPlace, presentationPlace } from './places.ts';
import { stateFor } from './presence.ts';
import { bringSibbo } from './server-listener.ts';

const sees = { call: callPlace };
const presents = { presentation: presentationPlace };

const callRoutes = [
  accountRoute('GET', '/calls/:call/sibbo', { sees }, ({ call }) => stateFor(call)),
  accountRoute('POST', '/calls/:call/sibbo', { sees, body: addSibboRule }, ({ call, body }) =>
    bringSibbo(call, body),
  ),
  accountRoute('POST', '/calls/:call/sibbo/pause', { sees, body: pauseSibboRule }, ({ call, body }) =>
    pauseSibbo(call, body),
  ),
  accountRoute('POST', '/calls/:call/sibbo/resume', { sees, body: resumeSibboRule }, ({ call, body }) =>
    resumeSibbo(call, body.session),
  ),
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

const presentationRoutes = [
  accountRoute('GET', '/presentations/:presentation/sibbo', { sees: presents }, ({ presentation }) =>
    stateFor(presentation),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo',
    { sees: presents, body: addSibboRule },
    ({ presentation, body }) => bringSibbo(presentation, body),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/pause',
    { sees: presents, body: pauseSibboRule },
    ({ presentation, body }) => pauseSibbo(presentation, body),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/resume',
    { sees: presents, body: resumeSibboRule },
    ({ presentation, body }) => resumeSibbo(presentation, body.session),
  ),
  accountRoute('POST', '/presentations/:presentation/sibbo/mark', { sees: presents }, ({ presentation }) =>
    markSibbo(presentation),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/end',
    { sees: presents, body: pressedRule },
    ({ presentation, body }) => endSibbo(presentation, body.ago),
  ),
  accountRoute('POST', '/presentations/:presentation/sibbo/listen', { sees: presents }, ({ presentation }) =>
    listen(presentation),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/announced',
    { sees: presents, body: listenSessionRule },
    ({ presentation }) => announced(presentation),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/beat',
    { sees: presents, body: listenBeatRule },
    ({ presentation, body }) => beat(presentation, body),
  ),
  accountRoute(
    'POST',
    '/presentations/:presentation/sibbo/audio',
    { sees: presents, headers: heardPieceHeaders },
    ({ presentation, headers, request }) => takeHeard(presentation, headers, request),
  ),
];

export const listeningRoutes = [...callRoutes, ...presentationRoutes];
