/*
 * Sends a new or a prepared email and settles what becomes of its form. The form's store is the
 * shared state: an attempt first writes its recipients and key there, then takes a snapshot that
 * serves both the request and the success step. Success keeps the form as held or drops it, while
 * failure leaves it to be tried again. Since the composer may close in between, both outcomes
 * check whether it is still open before they decide what to show.
 */
import { useMutation } from '@tanstack/react-query';
import { useNavigate } from 'react-router';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { askUntilAnswered } from '#web/foundation/device/ask-before-leaving.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { closeComposer, composing, type PreparedEmail } from './composing.ts';
import { useTellHeld } from './held-emails.tsx';
import { useLookForAnswer } from './lost-answers.ts';
import { sendEmail, sendPreparedEmail } from './queries.ts';
import {
  dropForm,
  type EmailForm,
  emailPasswords,
  partFromSent,
  sendingOf,
  type UnsentEmail,
} from './unsent-email.ts';

export type Recipients = Pick<UnsentEmail, 'to' | 'cc' | 'bcc'>;
type Sending = Recipients & { mailboxId: string; sendAt?: string };

/** Sends what is in the form, also when its writer closes the composer meanwhile. */
export function useSendEmail(form: EmailForm, uploads: Uploads, prepared?: PreparedEmail) {
  const { name, store } = form;
  const toast = useToast();
  const navigate = useNavigate();
  const tellHeld = useTellHeld();
  const lookForAnswer = useLookForAnswer();
  // A prepared email always counts as open; a new one does so only while the composer holds the
  // form of this name.
  const isOpen = () => prepared !== undefined || composing.get()?.form.name === name;
  return useMutation({
    mutationKey: sendingOf(name),
    mutationFn: async ({ sendAt, ...chosen }: Sending) => {
      // A retry goes out under the key that the earlier attempt left in the store. A new one is
      // made only if there is none, as on the first attempt or after a 409.
      const clientKey = store.get().clientKey ?? newClientKey();
      // whatIsTried gets the email from before this update and so sees the old key. A first
      // attempt at changedAt T1 has no key and stores T1; after an edit at T2, a retry under the
      // same key finds T1 against T2 and stores null.
      store.set((email) => ({ ...email, ...chosen, clientKey, triedAt: whatIsTried(email) }));
      // Read after the update, so the snapshot carries the key. It travels with the answer,
      // because the form may have been changed by then.
      const sent = store.get();
      const { subject, text, priority, client, lockedDays, draft } = sent;
      const email = {
        ...chosen,
        subject,
        text,
        fileIds: lockedDays ? [] : uploads.ready.map(({ id }) => id),
        priority,
        crmClientId: client?.id ?? null,
        locked: lockedDays && { password: emailPasswords.get()[name] ?? '', days: lockedDays },
        clientKey,
      };
      // A prepared email is sent under its item's id, and takes neither a sending time nor a draft
      // along.
      if (prepared) return { ...(await sendPreparedEmail(prepared.item.id, email)), sent };
      // Spreading undefined or null adds nothing, so a missing sendAt or draft is left out of the
      // request altogether.
      const whole = { ...email, ...(sendAt !== undefined && { sendAt }), ...(draft && { draft }) };
      return { ...(await askUntilAnswered(sendEmail(whole))), sent };
    },
    onMutate: notePlace,
    // isStillHere is what notePlace returned when the attempt began.
    onSuccess: async ({ held, ticket, failed, sent }, { to }, isStillHere) => {
      // Asked before the form is parted from or dropped, so the steps below go by what was open
      // when the answer came.
      const wasOpen = isOpen();
      partFromSent(form, sent);
      if (held) {
        const files = uploads.ready;
        store.set((email) => ({
          ...email,
          files,
          draft: null,
          held,
          changedAt: new Date().toISOString(),
        }));
        tellHeld(form);
      } else {
        dropForm(form);
        if (failed) toast(translate('The email was not sent'), 'error');
        else toast(translate('Email sent to {email}', { email: to[0] ?? '' }));
      }
      // If the composer was closed meanwhile, the person is not taken to the ticket.
      if (!wasOpen) return;
      if (prepared) prepared.onSent(!failed);
      else closeComposer();
      if (!held && ticket && isStillHere()) await navigate(`/app/tickets/${ticket.id}`);
    },
    onError: (error) => {
      if (error instanceof ApiError && error.status === 409) {
        // Whoever sends it again after reading why means it: as an e-mail of its own.
        store.set((email) => ({ ...email, draft: null, clientKey: null }));
      }
      // Not awaited, so the message below does not wait for the search.
      if (!prepared && !wasRefused(error)) void lookForAnswer(form);
      if (isOpen()) return;
      const open = { label: translate('Open'), onClick: () => composing.set({ form, isBack: true }) };
      toast(errorText(error), 'error', open);
    },
  });
}

/** Once other words went under the same key, it does not tell which of them have arrived. */
const whatIsTried = ({ clientKey, triedAt, changedAt }: UnsentEmail) =>
  clientKey === null || triedAt === changedAt ? changedAt : null;
