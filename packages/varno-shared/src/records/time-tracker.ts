import type { TimeStatus } from '../vocabulary/time-tracker.ts';

/** `since`: when it began to be so. */
export type TimeClockPerson = { membershipId: string; status: TimeStatus; since: string | null };

/** GET /time-suite/people */
export type TimeClockPeople = {
  connected: boolean;
  /** Those whom the time tracker knows, as it last told. */
  people: TimeClockPerson[];
  /** The reader. */
  me: Pick<TimeClockPerson, 'status'> | null;
  /** Where people clock in and out. */
  clockUrl: string | null;
};

/** GET /time-suite: the link that tells who is on the clock. */
export type TimeSuiteLink = {
  connected: boolean;
  /** The organization's name in the time tracker. */
  vavadoName: string | null;
  connectedAt: string | null;
  /** When the time tracker ended the link. */
  endedAt: string | null;
};

/** GET /time-link: the link by which time off is asked for and answered. */
export type TimeOffLink = {
  connected: boolean;
  /** Where answers go. */
  eventsHost: string | null;
  createdAt: string | null;
};
