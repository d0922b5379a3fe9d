import type {
  AfterIntake,
  AssignmentMode,
  ConsentProvider,
  InboundWay,
  MailboxAccess,
  ServerDelete,
} from '../vocabulary/mailboxes.ts';

/** A mail server's settings; its password never leaves the server. */
export type MailServerSettings = { host: string; port: number; secure: boolean; username: string };

/** Who takes a mailbox's new tickets. */
export type MailboxAssignment = { mode: AssignmentMode; people: string[]; person: string | null };

/** Set on a mailbox that a Manager or Staff member added. */
export type MailboxApproval = {
  state: string;
  requestedBy: { membershipId: string; name: string } | null;
  requestedAt: string;
  requestedAccess: MailboxAccess;
  requestedPeople: string[];
  /** Paused because who added it has left. */
  pausedForLeaver: boolean;
};

/** What is done to mail on the mail server. */
export type MailboxHousekeeping = {
  afterIntake: AfterIntake;
  serverDelete: ServerDelete;
  serverDeleteDays: number;
  saveSent: boolean;
  /** Whether sent mail has to be saved there at all. */
  saveSentApplies: boolean;
  pending: number;
};

/** E-mail on the mail server from before the mailbox was connected. Sizes are null until they are measured. */
export type OlderMail = {
  measuring: boolean;
  error: string | null;
  count: number | null;
  sentCount: number | null;
  bytes: number | null;
  sentBytes: number | null;
  storeBytes: number | null;
  sentStoreBytes: number | null;
  history: {
    state: 'none' | 'running' | 'paused' | 'storage_full' | 'done' | 'failed';
    done: number;
    total: number | null;
    folder: 'sent' | null;
    error: string | null;
  };
};

/** An address that the team answers from. */
export type Mailbox = {
  id: string;
  name: string;
  address: string;
  /** `pending_approval`, `failing`, `paused`; anything else works. */
  status: string;
  lastError: string | null;
  inbound: InboundWay;
  connection: 'password' | ConsentProvider;
  imap: MailServerSettings | null;
  smtp: MailServerSettings | null;
  replies: 'varno' | 'smtp' | 'dev_outbox' | 'none';
  sendAs: string | null;
  microsoftSend: 'graph' | 'smtp' | null;
  lastCheckedAt: string | null;
  lastReceivedAt: string | null;
  access: MailboxAccess;
  /** Null when the reader may not see who was chosen. */
  people: string[] | null;
  youSee: boolean;
  approval: MailboxApproval | null;
  housekeeping: MailboxHousekeeping | null;
  quota: { percent: number; usedBytes: number; limitBytes: number } | null;
  older: OlderMail | null;
  acknowledgement: { enabled: boolean; text: string | null; outOfHoursText: string | null };
  signature: string | null;
  signatureNamesPerson: string | null;
  forwardTo: string | null;
  maxEmailBytes?: number;
  assignment: MailboxAssignment;
};

export type DiscoveredServer = Omit<MailServerSettings, 'username'> & {
  /** The user name is the part before the @, or the whole address. */
  username: 'local_part' | 'address';
};

/** POST /mailboxes/discover: where an address's mail lives, and what to do there before it can be connected. */
export type MailboxDiscovery = {
  /** `guessed` and `unknown`: nobody could tell who runs it. */
  kind: 'provider' | 'guessed' | 'unknown';
  provider: string | null;
  domain: string;
  source: 'list' | 'mx' | 'directory' | 'guess';
  imap: DiscoveredServer | null;
  smtp: DiscoveredServer | null;
  /** It can be connected by consent, without a password. */
  connect: ConsentProvider | null;
  password: 'app_password' | 'not_supported' | 'normal';
  note: string | null;
  steps: string[];
  links: { url: string; label: string }[];
};

/** GET /mail-connect/providers: what this server offers. */
export type MailProviders = Record<ConsentProvider, boolean> & {
  /** Whether forwarded mail can reach it. */
  forwarding: boolean;
};

/** GET /email-files/{key}: what the link in an e-mail leads to. There are no files once its time is over. */
export type EmailFiles = {
  /** The company that sent them. */
  from: string;
  expiresAt: string;
  files: { id: string; name: string; size: number }[];
};
