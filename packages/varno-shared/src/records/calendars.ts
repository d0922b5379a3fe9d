import type { CrmCalendars } from '../rules/crm-calendars.ts';
import type { CalendarProvider } from '../vocabulary/calendars.ts';

/** A person's own calendar at a provider. Nobody else of the organization reads it. */
export type CalendarConnection = {
  provider: CalendarProvider;
  /** This server can connect it. */
  available: boolean;
  connected: boolean;
  email: string | null;
  /** Why it has to be connected again. */
  problem: string | null;
};
/** GET /calendar */
export type CalendarStatus = { providers: CalendarConnection[] };

/** Times have their offset; what lasts all day begins and ends on a day such as 2026-11-03. */
export type EventTimes = { start: string; end: string; allDay: boolean };

/** GET /calendar/events */
export type CalendarEvent = EventTimes & {
  id: string;
  title: string;
  location: string | null;
  /** The video call. */
  meet: string | null;
  /** At the provider. */
  link: string | null;
};

/** Why connecting came to nothing. */
export type CalendarConnectError =
  'denied' | 'expired' | 'wrong_person' | 'exchange_failed' | 'no_calendar' | 'signed_out';

/** POST /calendar/finish. `provider`: the one that was asked, where that is still known. */
export type CalendarConnectResult =
  | { connected: CalendarProvider }
  | { connectError: CalendarConnectError; provider?: CalendarProvider | undefined };

/** GET /sibbo/calendars: what Sibbo may read of a person's calendars, and which they could connect here. */
export type SibboCalendars = {
  /** Those that they connected in the CRM; null where the organization has none. `silent`: it does not answer just now. */
  crm: (CrmCalendars & { silent?: true }) | null;
  /** Connected in the app itself. `problem`: to be connected again. */
  varno: { provider: CalendarProvider; email: string; problem: boolean }[];
} & Record<CalendarProvider, boolean>;
