import type { ApprovalBuiltinKind } from '../vocabulary/approvals.ts';
import type { InternalTicketsChoice, OrganizationAssignment } from '../vocabulary/vavado-settings.ts';
import type { NamedPerson } from './people.ts';

/** The organization's working days and times, in its own time zone. */
export type VavadoHours = { days: number[]; start: string; end: string };

/** GET /varno-settings */
export type VavadoSettings = {
  assignment: OrganizationAssignment;
  /** Who takes new tickets when they are shared evenly. */
  team: NamedPerson[];
  numberInSubject: boolean;
  /** How long Undo is offered before an e-mail goes; 0 while this server holds none back. */
  replyHoldSeconds: number;
  /** False while the server's own wait applies. */
  replyHoldChosen: boolean;
  /** `canCreate`: whether the signed-in person may. */
  internalTickets: { who: InternalTicketsChoice; people: NamedPerson[]; canCreate: boolean };
  hours: VavadoHours | null;
  timezone: string;
  staffMailboxes: boolean;
  mailboxesPerPerson: number;
  approvalsBuiltinOff: ApprovalBuiltinKind[];
  recessGames: boolean;
  recessBreathe: boolean;
  /** Minutes a day for each person; null is no limit. */
  recessDailyMinutes: number | null;
  lumra: boolean;
  welcomeText: string;
  announceTeamJoinsIn: { id: string; name: string } | null;
};
