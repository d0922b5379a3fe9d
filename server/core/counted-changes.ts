/**
 * Databases made before changes to the tables had names only counted them, for each area. These are the names of what
 * they counted, in that order; nothing is ever added here.
 */
export const COUNTED_CHANGES: Readonly<Record<string, readonly string[]>> = {
  accounts: ['people, organizations, memberships and sessions', 'when a session was last used'],
  files: ['stored files'],
  jobs: ['due jobs'],
  live: ['push devices', 'push devices tell the app’s version'],
  people: ['text size of e-mails'],
  settings: ['changed settings', 'categories', 'sorting rules', 'saved replies'],
  'file-records': ['files that people open', 'files in pieces and temporary links', 'when a file was let go'],
  mail: [
    'mailboxes and their e-mails',
    'mailbox passwords',
    'file links of e-mails',
    'inboxes on mail servers',
  ],
  tickets: [
    'whose tickets the inbox shows',
    'tickets and their messages',
    'search of tickets',
    'replies are kept until a mail server has them',
  ],
  chat: ['first form of conversations', 'conversations and their messages'],
  'bug-reports': ['bug reports'],
};
