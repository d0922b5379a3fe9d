/*
 * Shows the composer for whatever form stands in the composing store, and lets other parts of the
 * app open it. While the person may work on tickets and has a mailbox to send from, it registers
 * handlers for addresses and files, both of which lead to composeNewEmail. Setting the store
 * renders ComposerWithDrafts, which waits briefly for the drafts before it shows the fields. It
 * also watches the form, and parts from it once it is marked as held.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { registerEmailFilesHandler } from '#web/files/public/sending/email-files.ts';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { setEmailHandler } from '#web/foundation/openers.ts';
import { useMailboxes } from '#web/foundation/queries.ts';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { type Composing, closeComposer, composeNewEmail, composing } from './composing.ts';
import { useTellHeldAgain } from './held-emails.tsx';
import { useLookForAnswers } from './lost-answers.ts';
import { useEmailDrafts } from './queries.ts';
import { sendableMailboxes } from './sendable.ts';
import { isWritten, restOf } from './unsent-email.ts';

const NewEmailComposer = onDemand(async () => (await import('./new-email-composer.tsx')).NewEmailComposer);

/** The one place where new e-mails are written, for all who ask for it: buttons, addresses in texts, the file viewer. */
export function EmailComposeHost() {
  const writer = useMe().me.membership?.id ?? '';
  const works = useCan()('ticket.work');
  const { data: mailboxes = [] } = useMailboxes();
  const canSend = works && sendableMailboxes(mailboxes).length > 0;
  useTellHeldAgain(writer);
  useLookForAnswers(writer);
  useEffect(() => {
    // Only the handlers depend on this. A composer that is already open stays, even if the right
    // to send goes.
    if (!canSend) return undefined;
    const forget = setEmailHandler((address) =>
      composeNewEmail(writer, { to: [address.trim().toLowerCase()] }),
    );
    registerEmailFilesHandler((files) => composeNewEmail(writer, {}, files));
    // Runs also when the writer changes, so no handler goes on composing for the one before.
    return () => {
      forget();
      registerEmailFilesHandler(null);
    };
  }, [canSend, writer]);
  const open = useStore(composing);
  // The key is the form's name: another form mounts anew, with its own wait, and takes over no
  // state from the last.
  return open && <ComposerWithDrafts key={open.form.name} {...open} />;
}

const PATIENCE_MS = 400;

/** The drafts stand above the fields: coming later, they would push away what somebody types into. */
function ComposerWithDrafts(props: Composing) {
  // Undefined until the answer is there. An empty list is truthy, so having no drafts does not
  // cost the full wait.
  const { data: drafts } = useEmailDrafts();
  const [isLate, setLate] = useState(false);
  const toast = useToast();
  // It was sent in another window.
  const isHeld = useStorePart(props.form.store, ({ held }) => held !== null);
  // An effect event, so it reads the current form without being a dependency. The composer is
  // closed first; closeComposer leaves a held form's content alone. If restOf finds nothing
  // written beyond what was sent, it stays closed.
  const goOn = useEffectEvent(() => {
    closeComposer();
    const rest = restOf(props.form);
    if (!rest || !isWritten(rest.store.get())) return;
    composing.set({ form: rest, isBack: true });
    // It begins with the words that the customer gets already.
    toast(
      translate('This email was sent already, as it was before you changed it. Look in Sent first.'),
      'error',
    );
  });
  useEffect(() => {
    if (isHeld) goOn();
  }, [isHeld]);
  useEffect(() => {
    // Meanwhile.
    void NewEmailComposer.preload().catch(() => {});
    // After 400 ms the fields appear even without the drafts, so a slow or failed request cannot
    // keep the composer away. A form that is back does not wait at all.
    const timer = setTimeout(() => setLate(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return drafts || isLate || props.isBack ? <NewEmailComposer {...props} /> : null;
}
