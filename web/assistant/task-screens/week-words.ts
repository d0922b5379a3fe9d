/*
 * Turns the figures and times of Sibbo's work into short translated texts for the screens.
 */
import type { ReceiptLine } from '#shared/vocabulary/sibbo-week.ts';
import { evenTimeText, isSameDay, shortDayText } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';

/** "1 h 5 min" */
export function minutesText(minutes: number): string {
  // Rounds before splitting, so the parts agree: 119.6 becomes 120 and reads "2 h", not "1 h 60
  // min". Negative input reads "0 min".
  const whole = Math.max(0, Math.round(minutes));
  const [h, m] = [Math.floor(whole / 60), whole % 60];
  if (h === 0) return translate('{m} min', { m });
  return m === 0 ? translate('{h} h', { h }) : translate('{h} h {m} min', { h, m });
}

/**
 * Each line has whole phrases for one and for many, since a translation may need more than another
 * ending. Zero takes the plural. receiptLineText looks names up among the object's own keys, so an
 * unknown name, or an inherited one such as 'toString', gives an empty text.
 */
const lines: Record<ReceiptLine, (n: number) => string> = {
  replies: (n) => (n === 1 ? translate('1 reply sent') : translate('{n} replies sent', { n })),
  tickets: (n) => (n === 1 ? translate('1 ticket sorted') : translate('{n} tickets sorted', { n })),
  emails: (n) => (n === 1 ? translate('1 email sent') : translate('{n} emails sent', { n })),
  reminders: (n) => (n === 1 ? translate('1 reminder set') : translate('{n} reminders set', { n })),
  tasks: (n) => (n === 1 ? translate('1 task added') : translate('{n} tasks added', { n })),
  notes: (n) => (n === 1 ? translate('1 note added') : translate('{n} notes added', { n })),
  appointments: (n) =>
    n === 1 ? translate('1 appointment booked') : translate('{n} appointments booked', { n }),
  invoices: (n) => (n === 1 ? translate('1 invoice made') : translate('{n} invoices made', { n })),
  quotes: (n) => (n === 1 ? translate('1 quote drafted') : translate('{n} quotes drafted', { n })),
  clients: (n) => (n === 1 ? translate('1 client added') : translate('{n} clients added', { n })),
  boards: (n) => (n === 1 ? translate('1 board made') : translate('{n} boards made', { n })),
  files: (n) => (n === 1 ? translate('1 file handled') : translate('{n} files handled', { n })),
};

/** A later server may know others. */
export const receiptLineText = (line: string, count: number): string =>
  Object.hasOwn(lines, line) ? lines[line as ReceiptLine](count) : '';

/**
 * Today is judged at the moment of the call, so a label left standing past midnight changes only
 * when it is made again.
 */
export const doneWhenLabel = (time: string): string =>
  isSameDay(time, new Date().toISOString())
    ? translate('Today {time}', { time: evenTimeText(time) })
    : shortDayText(time);
