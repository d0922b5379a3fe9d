/** What happened in a visit, in plain words. */
import type {
  RecordedVisit,
  SupportCodeState,
  SupportVisitEvent,
  VisitEnd,
} from '#shared/records/support-visits.ts';
import type { ShownItemKind, SupportFix } from '#shared/vocabulary/support-visits.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The literals are kept by `as const`, so a type can be taken from these five numbers instead of
 * plain `number`.
 */
export const SUPPORT_HOURS = [1, 2, 4, 8, 24] as const;

/**
 * One hour has a sentence of its own, and other numbers go through the plural one: 4 gives “4
 * hours”, and 0 would give “0 hours”.
 */
export const hoursText = (n: number): string =>
  n === 1 ? translate('1 hour') : translate('{n} hours', { n });

export const supportCodeStateLabels: Record<SupportCodeState, Word> = {
  waiting: wordKey('Waiting'),
  used: wordKey('Used'),
  expired: wordKey('Ran out'),
  locked: wordKey('Locked'),
  cancelled: wordKey('Cancelled'),
};

/** At the beginning of a sentence, and within one. */
export const shownKindLabels: Record<ShownItemKind, { first: Word; within: Word }> = {
  message: { first: wordKey('Message'), within: wordKey('message') },
  email: { first: wordKey('Email'), within: wordKey('email') },
  file: { first: wordKey('File'), within: wordKey('file') },
};

/** For the badge of a visit, and for the line in its record. */
const visitEndLabels: Record<VisitEnd, { badge: Word; line: Word }> = {
  customer: { badge: wordKey('Ended by your team'), line: wordKey('Ended by your team') },
  rep: { badge: wordKey('Ended by Halvo Support'), line: wordKey('Ended by Halvo Support') },
  expired: { badge: wordKey('Ran out'), line: wordKey('Ended when the time ran out') },
};

/**
 * A visit without an `endedBy` counts as one whose time ran out, so null or undefined gives the
 * badge “Ran out”.
 */
export const endBadge = ({ endedBy }: Pick<RecordedVisit, 'endedBy'>): string =>
  translate(visitEndLabels[endedBy ?? 'expired'].badge);

/**
 * These phrases complete “Looked at {what}”, so they start in lower case and bring their own
 * article. The table has no `Record` type, so the compiler does not ask for an area that is absent
 * here; such an area is shown by its raw name.
 */
const viewedAreaLabels = {
  overview: wordKey('the overview'),
  tickets: wordKey('the ticket list'),
  ticket: wordKey('a ticket'),
  conversations: wordKey('the conversations'),
  messages: wordKey('a conversation’s messages'),
  files: wordKey('the file list'),
  people: wordKey('the people'),
  devices: wordKey('a person’s devices'),
  mailboxes: wordKey('the mailboxes'),
  file: wordKey('a shown file'),
};

/**
 * Whole sentences, as `visitEventText` shows them with nothing around them. The `Record` type
 * makes a new `SupportFix` fail to compile until it has a sentence here.
 */
const fixDoneLabels: Record<SupportFix, Word> = {
  ticket_trash: wordKey('Moved a ticket to Trash'),
  ticket_restore: wordKey('Put a ticket back from Trash'),
  mailbox_sync: wordKey('Read a mailbox again'),
  device_sign_out: wordKey('Signed out a device'),
};

/** Newer servers may know more than the tables here. */
const labelOf = <Label>(labels: Readonly<Record<string, Label>>, key: string): Label | undefined =>
  Object.hasOwn(labels, key) ? labels[key] : undefined;

/**
 * A known kind gives its form for the middle of a sentence; an unknown one, such as “board”,
 * becomes “an item” and not its raw name.
 */
function itemText(what: string): string {
  const label = labelOf(shownKindLabels, what);
  return label ? translate(label.within) : translate('an item');
}

/**
 * Picks the sentence by `kind`, then looks `what` up in the table for that kind. A lookup that
 * finds nothing still gives a readable line, so an event from a newer server does not break the
 * record.
 */
export function visitEventText({ kind, what, detail }: SupportVisitEvent): string {
  switch (kind) {
    case 'opened':
      return translate('Let in with a code');
    case 'viewed': {
      // `labelOf` looks at own keys alone, so a `what` such as “constructor” is unknown here and
      // does not bring back something inherited.
      const area = labelOf(viewedAreaLabels, what);
      const words = { what: area ? translate(area) : what };
      // A missing count means one look. The number is added from two upwards: 3 looks at “tickets”
      // read “Looked at the ticket list (3)”, while 1 leaves the brackets out.
      const { count = 1 } = detail;
      return count > 1
        ? translate('Looked at {what} ({n})', { ...words, n: count })
        : translate('Looked at {what}', words);
    }
    case 'change': {
      const done = labelOf(fixDoneLabels, what);
      return done ? translate(done) : translate('Changed: {what}', { what });
    }
    case 'shown':
      return translate('Showed {item} to Halvo Support', { item: itemText(what) });
    case 'unshown':
      return translate('Stopped showing {item}', { item: itemText(what) });
    case 'ended': {
      // An unknown way of ending still says that the visit ended, without saying how.
      const end = labelOf(visitEndLabels, what);
      return end ? translate(end.line) : translate('Ended');
    }
    default:
      return what;
  }
}
