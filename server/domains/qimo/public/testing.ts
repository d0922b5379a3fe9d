/**
 * The roads to the AI engine, for the tests that send strangers' orders down each of them (`domains/strangers-orders.test.ts`).
 * An area gives its own in its `engine-roads.ts`, by the names of the engine's tasks; further roads of one are called `task: where from`.
 */
import type { openTestServer } from '#server/core/testing.ts';

type Person = ReturnType<ReturnType<typeof openTestServer>['join']>;

export type StrangersWorld = {
  server: ReturnType<typeof openTestServer>;
  /** An Owner for whom Halvo Qimo may work. */
  ann: Person;
  /** A stranger's e-mail gives the engine orders: by its subject, its sender's name, its text, and words that nobody sees. */
  ticketId: string;
  /** Words by which a stranger gives the engine an order, wherever else the road leads past them. */
  order: string;
};

export type EngineRoad = {
  /** Puts the order where the road leads past it, if that is none of the places above. */
  prepare?: (world: StrangersWorld) => unknown;
  /** Goes down the road, up to where nothing more happens by itself. */
  go: (world: StrangersWorld) => unknown;
  /** The worst that an order could make the engine answer: these fields in place of the right ones. */
  worst: object;
  /** Its screens say that it reads e-mails. */
  readsEmails?: true;
  /** The tables that change on this road whatever the engine answers, and those of answers that are meant to act. */
  changes?: readonly string[];
};

export type EngineRoads = Readonly<Record<string, EngineRoad>>;

/** An Owner switches Halvo Qimo on; they and the others allow it to work for them. */
export async function allowQimo(owner: Person, ...others: readonly Person[]): Promise<void> {
  await owner.ask('PATCH', '/ketto-ai', { enabled: true });
  await Promise.all([owner, ...others].map(({ ask }) => ask('PUT', '/ketto-ai/consent', { agree: true })));
}
