/*
 * Words the source line of a found file and trims file names for headings. The line is chosen by
 * place first, then for mail by direction, then by which of where and who are known, so a missing
 * part gets a whole sentence of its own and leaves no gap. Each branch returns, which leaves the
 * last lines to mail that was not sent.
 */
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { atNoon, dayWithoutYear, dayWithYear } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';

export type FoundFile = LookupData<'files.search'>['hits'][number];

/** Where a file lies, who sent it and when. */
export function fileSourceLine(file: FoundFile, today = new Date()): string {
  // For mail, who is the receiver when way is 'sent' and the sender otherwise, while where is the
  // mailbox on our side.
  const { place, way, who, where, client, on } = file;
  // Compared as text with the year on the reader's clock; a day from another year is shown with
  // its year.
  const isThisYear = on.startsWith(String(today.getFullYear()));
  const day = (isThisYear ? dayWithoutYear : dayWithYear)(atNoon(on));
  if (place === 'crm') {
    return client
      ? translate('Halvo CRM · {name}’s documents · {day}', { name: client.name, day })
      : translate('Halvo CRM documents · {day}', { day });
  }
  if (place === 'chat') {
    if (where && who) return translate('Team chat {where} · {who} · {day}', { where, who, day });
    if (where) return translate('Team chat {where} · {day}', { where, day });
    return who
      ? translate('Team chat · {who} · {day}', { who, day })
      : translate('Team chat · {day}', { day });
  }
  if (way === 'sent') {
    if (where && who) {
      return translate('Halvo Varno · sent from {mailbox} to {who} · {day}', { mailbox: where, who, day });
    }
    if (where) return translate('Halvo Varno · sent from {mailbox} · {day}', { mailbox: where, day });
    return who
      ? translate('Halvo Varno · sent to {who} · {day}', { who, day })
      : translate('Halvo Varno · sent · {day}', { day });
  }
  if (where && who) {
    return translate('Halvo Varno · from {who} to {mailbox} · {day}', { mailbox: where, who, day });
  }
  if (where) return translate('Halvo Varno · to {mailbox} · {day}', { mailbox: where, day });
  return who
    ? translate('Halvo Varno · from {who} · {day}', { who, day })
    : translate('Halvo Varno · email · {day}', { day });
}

/** A name that begins with its only dot stays whole. */
export function fileNameWithoutExtension(name: string): string {
  // Just the last ending goes: 'plan.v2.pdf' becomes 'plan.v2'. Without a dot the index is -1 and
  // the name comes back unchanged.
  const end = name.lastIndexOf('.');
  return end > 0 ? name.slice(0, end) : name;
}
