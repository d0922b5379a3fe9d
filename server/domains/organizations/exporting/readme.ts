/**
 * Builds the README of an export as one text, from the counts and paths that writeExport gathered.
 * It has to be called after all tables and files are written, because only then are the row counts
 * and the unread files known. What it promises about ids, cut texts, apostrophes and html
 * describes what write-export.ts does, so the two have to change together.
 */
type About = {
  organization: string;
  reader: string;
  tables: readonly { name: string; rows: number }[];
  /**
   * Counts the unread ones too: of 5 files with 1 lost, the text says 5 and names the lost one
   * below.
   */
  files: number;
  unread: readonly string[];
};

/** Explains the ZIP to whoever opens it, perhaps years later and without this app. */
export function readmeOf({ organization, reader, tables, files, unread }: About): string {
  // Aligns the row counts: beside “Chat files” with 10 letters, “Tickets” gets 3 spaces more.
  const longest = Math.max(0, ...tables.map(({ name }) => name.length));
  const lines = tables.map(({ name, rows }) => `  ${name.padEnd(longest)}  ${rows}`);
  // Built in any case, but put in at the end only if something is unread.
  const missing = `
Files that could not be read

These are missing, or broke off:
${unread.map((path) => `  ${path}`).join('\n')}
`;
  // The line ends are replaced last, over the whole text, so that the inserted lists get them as
  // well.
  return `${organization}: everything from Halvo Varno

Made on ${new Date().toISOString().slice(0, 10)} for ${reader}. It holds what ${reader} can read in Halvo Varno.


What is in it

spreadsheets/  Tables for Excel, Numbers, LibreOffice and other spreadsheet programs (CSV).
data/          The same tables for programs: one record a line, as JSON (JSON Lines, UTF-8).
files/         The files that came with emails, messages and boards, by the month in which they came: ${files}

The tables and how many rows they have:

${lines.join('\n')}


How to read it

Times are in UTC. A "ticket" is the ticket's number. Where a table has an "id", other tables refer to it: "message" and
"conversation" to team chat, "email" to the emails, "approval", "task" and "meeting" to those. "file" is the file's place in this ZIP.
What the team wrote about a ticket among itself stands in team chat, in the conversation that names the ticket.

In spreadsheets, a text that begins like a formula has an apostrophe before it, and very long texts are cut. In data/ all
texts are as they were written, and emails also have their formatting (html).


What is not in it

- Passwords, sign-in tokens, keys, and links that open something.
- What ${reader} cannot read in Halvo Varno either: mailboxes that only other people see, private channels and groups of
  others, their direct messages, and their notes to themselves.
- What people keep for themselves: drafts of messages, saved messages, reminders, calendars, signatures and pictures.
- The logos in your emails and on your website's chat. You have them as the pictures that you chose.
- Emails and messages that still wait to be sent.
- Files that were never sent with anything.
${unread.length > 0 ? `\n${missing}` : ''}`.replaceAll('\n', '\r\n');
}
