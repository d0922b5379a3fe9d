/** Between Send and the moment when the e-mail goes, a toast tells of it and takes it back, wherever its writer is. */
import { useEffect, useEffectEvent } from 'react';
import { ApiError } from '#web/foundation/api.ts';
import { SendingIn } from '#web/foundation/countdown.tsx';
import { dueTime } from '#web/foundation/format.ts';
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

const undoUntil = ({ sendAt, isScheduled }: Held, since: number) =>
  isScheduled ? Math.min(Date.parse(sendAt), since + SCHEDULED_UNDO_MS) : Date.parse(sendAt);

/** Tells of an e-mail that waits, and keeps it on the device until it has gone. */
export function useTellHeld(): (form: EmailForm) => void {
  const toast = useToast();
  return function tell(form) {
    const { held, changedAt } = form.store.get();
    if (!held) return;
    const { holdId } = held;
    const until = undoUntil(held, Math.max(Date.parse(changedAt) || 0, 0) || Date.now());
    setTimeout(
      () => {
        if (form.store.get().held?.holdId === holdId) dropForm(form);
      },
      Math.max(0, until - Date.now()) + GRACE_MS,
    );
    if (until <= Date.now()) return;
    async function undo() {
      try {
        await undoEmail(holdId);
        form.store.set((email) => ({ ...email, held: null, clientKey: null, draft: null }));
        composing.set({ form, isBack: true });
      } catch (error) {
        const isRefused = error instanceof ApiError && error.status >= 400 && error.status < 500;
        if (isRefused) toast(translate('Too late: it was already sent'), 'error');
        else toast(errorText(error), 'error', { ...undoAction, until });
      }
    }
    const undoAction = { label: translate('Undo'), onClick: () => void undo() };
    const words = held.isScheduled ? (
      translate('Scheduled for {when}. Find it in Inbox, Scheduled.', { when: dueTime(held.sendAt) })
    ) : (
      <SendingIn email={held.to[0] ?? ''} until={until} />
    );
    toast(words, 'ok', { ...undoAction, ...(!held.isScheduled && { until }) }, holdId);
  };
}

/** After a reload, what waits can still be taken back. */
export function useTellHeldAgain(writer: string): void {
  const tell = useTellHeld();
  const tellAll = useEffectEvent((of: string) => {
    for (const form of unsentForms(of)) tell(form);
  });
  useEffect(() => tellAll(writer), [writer]);
}
