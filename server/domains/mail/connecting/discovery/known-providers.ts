/** The providers that most addresses are at, and what each asks people to do before another program may read their mail. */
import type { MailboxDiscovery } from '#shared/records/mailboxes.ts';

/**
 * One entry of the list that `discover` goes through. It looks for the address's domain in
 * `domains` first, and only then compares the domain's mail exchanges with `mx`. The picked fields
 * reach the person as they stand here, with copies of `steps` and `links`.
 */
export type KnownProvider = Pick<MailboxDiscovery, 'connect' | 'password' | 'note' | 'steps' | 'links'> & {
  name: string;
  /** Those of its own addresses. */
  domains: readonly string[];
  /** How the names of its incoming servers end, for everyone who has their own domain there. */
  mx: readonly string[];
  /** `host` or `host:port`; missing where no other program is let in. */
  imap?: string;
  /**
   * Written like `imap`, and missing for the same reason; the result then has null. Without a port
   * the usual one with TLS from the start is taken, 465 here, so servers that want STARTTLS have
   * to name 587. `byLocalPart` does not change the user name for sending, which stays the whole
   * address.
   */
  smtp?: string;
  /** Its incoming server knows people by the part before the @. */
  byLocalPart?: true;
};

/**
 * For providers that want a password made just for this program. The `before` steps come first,
 * since without them the page may offer no such password. It sets `connect` to null, so an entry
 * that also offers consent, as Gmail does, has to set `connect` after spreading this.
 */
const appPassword = (provider: string, page: string, url: string, before: readonly string[] = []) => ({
  connect: null,
  password: 'app_password' as const,
  note: null,
  steps: [
    ...before,
    `Sign in to ${provider} and open “${page}”.`,
    'Make a new password there for Halvo Varno, and copy it.',
    'Paste it below. Your normal password stays with you.',
  ],
  links: [{ url, label: page }],
});

/**
 * For providers where the usual password works. An entry with steps of its own has to put them
 * after the spread, as GMX does, or the empty list here would replace them.
 */
const normalPassword = {
  connect: null,
  password: 'normal' as const,
  note: null,
  steps: [],
  links: [],
};

/**
 * The first match wins, so the order counts if two entries share a name. Domains are compared
 * whole and in their ASCII form, so they have to be written in small letters. An `mx` ending
 * matches the exact name or what follows a dot: google.com fits aspmx.l.google.com but not
 * mx.notgoogle.com. An entry without `domains` is found by its mail exchanges only, and AOL, which
 * has no `mx`, by its addresses only.
 */
export const KNOWN_PROVIDERS: readonly KnownProvider[] = [
  {
    name: 'Gmail',
    domains: ['gmail.com', 'googlemail.com'],
    mx: ['google.com', 'googlemail.com'],
    imap: 'imap.gmail.com',
    smtp: 'smtp.gmail.com',
    ...appPassword('your Google account', 'App passwords', 'https://myaccount.google.com/apppasswords', [
      'Switch on 2-Step Verification for the account, if it is not on yet. Google gives no app passwords without it.',
    ]),
    connect: 'google',
  },
  {
    name: 'Microsoft',
    domains: [
      'outlook.com',
      'hotmail.com',
      'live.com',
      'msn.com',
      'hotmail.co.uk',
      'live.co.uk',
      'outlook.de',
    ],
    mx: ['protection.outlook.com', 'olc.protection.outlook.com', 'mx.microsoft'],
    imap: 'outlook.office365.com',
    smtp: 'smtp.office365.com:587',
    connect: 'microsoft',
    password: 'not_supported',
    note: 'Microsoft does not let other programs read a mailbox with a password any more.',
    steps: [],
    links: [],
  },
  {
    name: 'Yahoo Mail',
    domains: ['yahoo.com', 'yahoo.co.uk', 'yahoo.ca', 'yahoo.de', 'yahoo.fr', 'ymail.com', 'rocketmail.com'],
    mx: ['yahoodns.net'],
    imap: 'imap.mail.yahoo.com',
    smtp: 'smtp.mail.yahoo.com',
    ...appPassword('Yahoo', 'Account security', 'https://login.yahoo.com/account/security'),
  },
  {
    name: 'iCloud Mail',
    domains: ['icloud.com', 'me.com', 'mac.com'],
    mx: ['mail.icloud.com'],
    imap: 'imap.mail.me.com',
    smtp: 'smtp.mail.me.com:587',
    byLocalPart: true,
    ...appPassword(
      'your Apple Account',
      'App-Specific Passwords',
      'https://account.apple.com/account/manage',
    ),
  },
  {
    name: 'AOL Mail',
    domains: ['aol.com', 'aol.co.uk', 'aim.com'],
    mx: [],
    imap: 'imap.aol.com',
    smtp: 'smtp.aol.com',
    ...appPassword('AOL', 'Account security', 'https://login.aol.com/account/security'),
  },
  {
    name: 'Fastmail',
    domains: ['fastmail.com', 'fastmail.fm'],
    mx: ['messagingengine.com'],
    imap: 'imap.fastmail.com',
    smtp: 'smtp.fastmail.com',
    ...appPassword('Fastmail', 'Privacy & Security', 'https://app.fastmail.com/settings/security'),
  },
  {
    name: 'Zoho Mail',
    domains: ['zoho.com', 'zohomail.com'],
    mx: ['zoho.com', 'zoho.eu'],
    imap: 'imap.zoho.com',
    smtp: 'smtp.zoho.com',
    ...appPassword('Zoho', 'App Passwords', 'https://accounts.zoho.com/home#security/app_password', [
      'In Zoho Mail, open Settings, Mail Accounts, and switch on IMAP Access.',
    ]),
  },
  {
    name: 'Proton Mail',
    domains: ['proton.me', 'protonmail.com', 'pm.me'],
    mx: ['protonmail.ch'],
    connect: null,
    password: 'not_supported',
    note: 'Proton Mail lets only its own programs read a mailbox.',
    steps: [],
    links: [],
  },
  {
    name: 'GMX',
    domains: ['gmx.de', 'gmx.net', 'gmx.at', 'gmx.ch'],
    mx: ['gmx.net'],
    imap: 'imap.gmx.net',
    smtp: 'mail.gmx.net:587',
    ...normalPassword,
    steps: ['In GMX, open Settings, POP3 & IMAP, and allow access by other programs.'],
  },
  {
    name: 'WEB.DE',
    domains: ['web.de'],
    mx: ['web.de'],
    imap: 'imap.web.de',
    smtp: 'smtp.web.de:587',
    ...normalPassword,
    steps: ['In WEB.DE, open Settings, POP3 & IMAP, and allow access by other programs.'],
  },
  {
    name: 'GoDaddy',
    domains: [],
    mx: ['secureserver.net'],
    imap: 'imap.secureserver.net',
    smtp: 'smtpout.secureserver.net',
    ...normalPassword,
  },
  {
    name: 'IONOS',
    domains: [],
    mx: ['ionos.com', 'ionos.co.uk', 'kundenserver.de', '1and1.com'],
    imap: 'imap.ionos.com',
    smtp: 'smtp.ionos.com',
    ...normalPassword,
  },
  {
    name: 'Namecheap Private Email',
    domains: [],
    mx: ['privateemail.com'],
    imap: 'mail.privateemail.com',
    smtp: 'mail.privateemail.com',
    ...normalPassword,
  },
  {
    name: 'OVHcloud',
    domains: [],
    mx: ['ovh.net'],
    imap: 'ssl0.ovh.net',
    smtp: 'ssl0.ovh.net',
    ...normalPassword,
  },
  {
    name: 'Gandi',
    domains: [],
    mx: ['gandi.net'],
    imap: 'mail.gandi.net',
    smtp: 'mail.gandi.net',
    ...normalPassword,
  },
  {
    name: 'mailbox.org',
    domains: ['mailbox.org'],
    mx: ['mailbox.org'],
    imap: 'imap.mailbox.org',
    smtp: 'smtp.mailbox.org',
    ...normalPassword,
  },
  {
    name: 'STRATO',
    domains: [],
    mx: ['rzone.de'],
    imap: 'imap.strato.de',
    smtp: 'smtp.strato.de',
    ...normalPassword,
  },
];
