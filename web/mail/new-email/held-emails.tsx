/** Between Send and the moment when the e-mail goes, a toast tells of it and takes it back, wherever its writer is. */
import { useEffect, useEffectEvent } from 'react';
import { ApiError, shownMember } from '#web/foundation/api.ts';
import { SendingIn } from '#web/foundation/countdown.tsx';
import { dueTime } from '#web/foundation/format.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { momentHere } from '#web/foundation/server-clock.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { composing } from './composing.ts';
import { undoEmail } from './queries.ts';
import { dropForm, type EmailForm, type UnsentEmail, unsentForms } from './unsent-email.ts';

type Held = NonNullable<UnsentEmail['held']>;

/** A scheduled one is also listed under Scheduled. */
const SCHEDULED_UNDO_MS = 60_000;
/** The server may be a moment late. */
const GRACE_MS = 1000;
const ASK_AGAIN_MS = 10_000;

const undoUntil = ({ sendAt, isScheduled }: Held, since: number) =>
  isScheduled ? Math.min(momentHere(sendAt), since + SCHEDULED_UNDO_MS) : momentHere(sendAt);

/** Tells of an e-mail that waits, and keeps it on the device until it has gone. */
export function useTellHeld(): (form: EmailForm, isAgain?: boolean) => void {
  const toast = useToast();
  return function tell(form, isAgain = false) {
    const { held, changedAt } = form.store.get();
    if (!held) return;
    const { holdId } = held;
    const writer = shownMember.get();
    const isHeld = () => form.store.get().held?.holdId === holdId;
    const until = undoUntil(held, Math.max(Date.parse(changedAt) || 0, 0) || Date.now());
    setTimeout(
      () => {
        if (!isHeld()) return;
        // Then these words may be nowhere else.
        if (!form.store.get().held?.isTakenBack) dropForm(form);
        // In another organization nobody knows of it. It is asked about again once its writer is back.
        else if (shownMember.get() === writer) void undo();
      },
      Math.max(0, until - Date.now()) + GRACE_MS,
    );
    const open = () => composing.set({ form, isBack: true });
    async function undo() {
      const isLate = until <= Date.now();
      const isStillHere = notePlace();
      const before = composing.get();
      const isFree = () => isStillHere() && (composing.get() ?? before) === before;
      form.store.set((email) => ({ ...email, held: email.held && { ...email.held, isTakenBack: true } }));
      try {
        await undoEmail(holdId);
        form.store.set((email) => ({ ...email, held: null, clientKey: null, draft: null, rest: null }));
        if (!isLate && isFree()) open();
        // By now the person is at something else.
        else toast(translate('The email was not sent'), 'ok', { label: translate('Open'), onClick: open });
      } catch (error) {
        if (error instanceof ApiError && [404, 409].includes(error.status)) {
          toast(translate('Too late: it was already sent'), 'error');
          dropForm(form);
        } else if (isLate) setTimeout(() => isHeld() && void undo(), ASK_AGAIN_MS);
        else toast(errorText(error), 'error', { ...undoAction, until });
      }
    }
    const undoAction = { label: translate('Undo'), onClick: () => (isHeld() ? void undo() : open()) };
    // Under Scheduled one may have sent, moved or cancelled it since.
    if (until <= Date.now() || (isAgain && held.isScheduled)) return;
    const words = held.isScheduled ? (
      translate('Scheduled for {when}. Find it in Inbox, Scheduled.', { when: dueTime(held.sendAt) })
    ) : (
      <SendingIn email={held.to[0] ?? ''} until={until} />
    );
    toast(words, 'ok', { ...undoAction, ...(!held.isScheduled && { until }) }, holdId);
  };
}

/** After a reload, what is about to go can still be taken back. */
export function useTellHeldAgain(writer: string): void {
  const tell = useTellHeld();
  const tellAll = useEffectEvent((of: string) => {
    for (const form of unsentForms(of)) tell(form, true);
  });
  useEffect(() => tellAll(writer), [writer]);
}
