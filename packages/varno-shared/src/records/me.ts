import type { Language } from '../languages.ts';
import type { AppearancePrefs } from '../vocabulary/appearance.ts';
import type { MemberRole, Permission } from '../vocabulary/membership.ts';

/** An organization the person belongs to, and their role there. */
export type Organization = {
  id: string;
  name: string;
  role: MemberRole;
  /** Only a guest there. */
  guest?: boolean;
};

export type Membership = {
  id: string;
  role: MemberRole;
  /** What the person may do here, decided by the server. */
  permissions: Permission[];
  /** How far the live events were: what the page reads from now on is at least as new, and its stream goes on from here. */
  liveSince: string;
};

/** GET /me: the signed-in person. */
export type Me = {
  user: { id: string; displayName: string; email: string };
  /** Absent while no organization is active. */
  membership?: Membership | null;
  organization: Organization | null;
  organizations: Organization[];
  /** The organization asks for an authenticator app, which this sign-in did not use. */
  authenticatorRequired: boolean;
  preferences: { appearance: AppearancePrefs | null };
  /** `recentAuthUntil`: until when this sign-in counts as recent enough for sensitive changes. */
  session: { id: string; recentAuthUntil: string | null };
  accountUrl: string;
  /** Only a guest of the active organization. */
  varnoGuest: boolean;
};

/** GET /me/language: null follows the device. */
export type MyLanguage = { language: Language | null };

/** GET /me/unread: unread messages of every organization the person belongs to. */
export type OrganizationUnread = { organizationId: string; unread: number };
