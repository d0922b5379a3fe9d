/** Sibbo in calls and presentations, for people who are signed in, whichever organization they work in meanwhile. */
import type { Account } from '#server/core/accounts.ts';
import { accountRoute, type Finder } from '#server/core/routes.ts';
import {
  addSibboRule,
  heardPieceHeaders,
  listenBeatRule,
  listenSessionRule,
  markSibboRule,
  pauseSibboRule,
  pressedRule,
  resumeSibboRule,
} from '#shared/rules/meetings.ts';
import { takeHeard } from './heard.ts';
import { announced, beat, endSibbo, listen, markSibbo, pauseSibbo, resumeSibbo } from './life.ts';
import { callPlace, type Place, presentationPlace } from './places.ts';
import { stateFor } from './presence.ts';
import { bringSibbo } from './server-listener.ts';

/** The same in both. The compiler is told of calls alone: it cannot follow a name that is put together. */
function routesIn(kind: Place['kind'], finder: Finder<Place, Account>) {
  // The placeholder takes its name from `kind`, so 'call' gives `/calls/:call/sibbo` and
  // 'presentation' gives `/presentations/:presentation/sibbo`. The plural is a plain added s.
  const path = `/${kind}s/:${kind}/sibbo` as '/calls/:call/sibbo';
  // Its key has to be the same word as the placeholder in `path`, since the place that the finder
  // returns is read back under that name.
  const sees = { [kind]: finder } as { call: Finder<Place, Account> };
  // At run time this reads `given.presentation` for presentations, whatever the type says.
  // Handlers go through it, because `given.call` would be undefined there.
  const its = (given: { call: Place }): Place => given[kind as 'call'];
  // Adding goes through `bringSibbo`, which may also start a page of this server. `listen`,
  // `announced`, `beat` and `takeHeard` also serve that page, under its own key, so a change to
  // them reaches both kinds of listener.
  return [
    accountRoute('GET', path, { sees }, (given) => stateFor(its(given))),
    accountRoute('POST', path, { sees, body: addSibboRule }, (given) => bringSibbo(its(given), given.body)),
    accountRoute('POST', `${path}/pause`, { sees, body: pauseSibboRule }, (given) =>
      pauseSibbo(its(given), given.body),
    ),
    accountRoute('POST', `${path}/resume`, { sees, body: resumeSibboRule }, (given) =>
      resumeSibbo(its(given), given.body.session),
    ),
    accountRoute('POST', `${path}/mark`, { sees, body: markSibboRule }, (given) =>
      markSibbo(its(given), given.body.clientKey),
    ),
    accountRoute('POST', `${path}/end`, { sees, body: pressedRule }, (given) =>
      endSibbo(its(given), given.body.ago),
    ),
    accountRoute('POST', `${path}/listen`, { sees }, (given) => listen(its(given))),
    accountRoute('POST', `${path}/announced`, { sees, body: listenSessionRule }, (given) =>
      announced(its(given)),
    ),
    accountRoute('POST', `${path}/beat`, { sees, body: listenBeatRule }, (given) =>
      beat(its(given), given.body),
    ),
    accountRoute('POST', `${path}/audio`, { sees, headers: heardPieceHeaders }, (given) =>
      takeHeard(its(given), given.headers, given.request),
    ),
  ];
}

/**
 * Both lists come from the same function, so a route added there exists for calls and
 * presentations alike.
 */
export const listeningRoutes = [
  ...routesIn('call', callPlace),
  ...routesIn('presentation', presentationPlace),
];
