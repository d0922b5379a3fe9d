/*
 * Walks somebody through adding a mailbox in a drawer: first the address and who sees it, then how
 * to sign in. One form state in OpenDialog feeds both steps, and form.step decides which is drawn
 * and what submitting does. The first submit looks up the address's servers and afterDiscovery
 * folds the answer into the form; the second sends everything to addMailbox. Going back keeps what
 * was typed, while closing unmounts OpenDialog and drops it.
 */
import { useMutation } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useId, useState } from 'react';
import type { MailboxDiscovery } from '#shared/records/mailboxes.ts';
import { useCan } from '#web/foundation/me.tsx';
import { mailboxesQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { addMailbox, discoverMailbox, useMailProviders } from '../queries.ts';
import { accessPayload } from './access-choice.ts';
import { AddressStep } from './address-step.tsx';
import style from './connecting.module.css';
import { afterDiscovery, EMPTY_FORM, isAddress, type NewMailboxForm, wayOf } from './new-mailbox-form.ts';
import { serverPayload } from './server-form.ts';
import { SignInStep } from './sign-in-step.tsx';

/** Adds an address: whose it is and who sees it, then what lets us in to its mail. */
export function AddMailboxDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  // Whatever was typed is gone once it is closed.
  return open ? <OpenDialog onClose={onClose} /> : null;
}

function OpenDialog({ onClose }: { onClose: () => void }) {
  const formId = useId();
  const toast = useToast();
  const request = !useCan()('varno.manage');
  // Until the providers have loaded, offered is undefined and forwarding counts as unavailable,
  // both here and in the sign-in step.
  const { data: offered } = useMailProviders();
  const [form, setForm] = useState(EMPTY_FORM);
  // Merges into the latest state, not the one this render saw, so two changes in quick succession
  // do not undo each other.
  const change = (changed: Partial<NewMailboxForm>) => setForm((before) => ({ ...before, ...changed }));
  const discovering = useMutation({
    mutationFn: discoverMailbox,
    // Somebody may have gone on typing.
    onSuccess: (found: MailboxDiscovery, address) =>
      setForm((before) => (before.address.trim() === address ? afterDiscovery(before, found) : before)),
  });
  const way = wayOf(form, offered?.forwarding ?? false);
  const { inbound, needsPassword, isBlocked } = way;
  const adding = useMutation({
    // One password serves both servers. The imap and smtp keys are left out altogether when they
    // do not apply, since spreading false adds nothing.
    mutationFn: () => {
      const { password } = form;
      return addMailbox({
        name: form.name.trim(),
        address: form.address.trim(),
        inbound,
        ...(inbound === 'imap' && { imap: serverPayload({ ...form.imap, password }) }),
        ...(form.sends && { smtp: serverPayload({ ...form.smtp, password }) }),
        ...accessPayload(form.access),
      });
    },
    // The mutation stays pending until this has finished, so the button stays busy and the drawer
    // cannot be closed while the list is fetched again.
    onSuccess: async ({ status }) => {
      // Or the page would still say that there are none.
      await appQueryCache.refetchQueries(mailboxesQuery);
      toast(
        status === 'pending_approval'
          ? translate('Sent for approval. An Owner or Administrator checks it before any email comes in.')
          : translate('Mailbox added'),
      );
      onClose();
    },
  });
  // Only a name or an address counts as something to lose; changing just who sees the mailbox
  // closes without a question.
  const { close, question } = useAskToLeave({
    isChanged: form.name !== '' || form.address !== '',
    text: translate('What you typed about this mailbox is lost.'),
    onLeave: onClose,
  });

  const isNamed = form.name.trim() !== '' && isAddress(form.address.trim());
  // An empty password holds things up only where the chosen way needs one; isBlocked stops it in
  // either case.
  const isReady = !isBlocked && (!needsPassword || form.password !== '');
  const isBusy = adding.isPending || discovering.isPending;
  // Checks again what the buttons already show as disabled or busy, so that no route to the form's
  // submit event can start a second request or send an incomplete form.
  function submit() {
    if (isBusy) return;
    if (form.step === 'address') {
      if (isNamed) discovering.mutate(form.address.trim());
    } else if (isReady) adding.mutate();
  }
  return (
    <Drawer
      open
      wide
      title={translate('Add a mailbox')}
      // Nobody knows yet whether it was added.
      onClose={adding.isPending ? () => {} : close}
      footer={
        form.step === 'address' ? (
          <>
            <Button type="submit" form={formId} busy={discovering.isPending} disabled={!isNamed}>
              {translate('Next')}
            </Button>
            <Button variant="secondary" onClick={close}>
              {translate('Cancel')}
            </Button>
          </>
        ) : (
          <>
            <Button type="submit" form={formId} busy={adding.isPending} disabled={!isReady}>
              {needsPassword ? translate('Check and add') : translate('Add mailbox')}
            </Button>
            <Button
              variant="secondary"
              disabled={adding.isPending}
              onClick={() => {
                // Clears the last failure, or its error would still be shown on coming back to the
                // sign-in step.
                adding.reset();
                change({ step: 'address' });
              }}
            >
              {translate('Back')}
            </Button>
          </>
        )
      }
    >
      <Steps current={adding.isPending ? 3 : form.step === 'address' ? 1 : 2} />
      <form
        key={form.step}
        id={formId}
        className={style.form}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, losing
          // the state.
          event.preventDefault();
          submit();
        }}
      >
        {form.step === 'address' ? (
          <AddressStep
            {...{ form, change, request }}
            error={discovering.error}
            onSkip={() => {
              // Clears the failed lookup, then goes on with null in place of found servers, so the
              // settings are left to be typed by hand.
              discovering.reset();
              setForm((before) => afterDiscovery(before, null));
            }}
          />
        ) : (
          <SignInStep
            {...{ form, change, way }}
            forwarding={offered?.forwarding ?? false}
            isAdding={adding.isPending}
            error={adding.error}
          />
        )}
      </form>
      {question}
    </Drawer>
  );
}

/**
 * Counts from 1, while place counts from 0. With current 2, the first step gets a tick, the second
 * shows 2 and is marked as current, and the third shows 3. The dialog passes 3 only while the
 * mailbox is being added.
 */
function Steps({ current }: { current: number }) {
  const steps = [translate('Your address'), translate('Sign in'), translate('Check')];
  return (
    <ol className={style.steps} aria-label={translate('Steps')}>
      {steps.map((step, place) => (
        <li key={step} aria-current={place + 1 === current ? 'step' : undefined}>
          <span>{place + 1 < current ? <Check aria-label={translate('Done')} /> : place + 1}</span>
          {step}
        </li>
      ))}
    </ol>
  );
}
