/*
 * Edits the automatic reply of one mailbox: whether it is on, its words, and other words for
 * outside the set hours. What the person changed is held apart from the saved reply and laid over
 * it on each render. Saving sends the merged form, and both saving and closing drop the changes.
 */
import { useMutation } from '@tanstack/react-query';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { MAILBOX_LIMITS } from '#shared/vocabulary/mailboxes.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate, unmarked } from '#web/foundation/words.ts';
import { saveAcknowledgement } from './queries.ts';

/**
 * Holds just the fields that were changed. A missing key means that the saved value still counts,
 * which differs from a text that was emptied.
 */
type Edits = { enabled?: boolean; text?: string; outOfHoursText?: string };
/**
 * One shared object, so the hook gets the same starting value on each render.
 */
const NOTHING: Edits = {};

/** The mailbox's “we got your email” reply. */
export function AutoReplyDialog({ mailbox, onClose }: { mailbox: Mailbox; onClose: () => void }) {
  const { id, name, address, replies, sendAs, acknowledgement } = mailbox;
  const toast = useToast();
  // Also false while the settings load. It changes nothing but the hint below the second text.
  const hasHours = Boolean(useVavadoSettings().data?.hours);
  // The mailbox's id is in the key, so the changes for two mailboxes stay apart.
  const { form: edits, change, clear } = useUnsentForm(`automatic-reply.${id}`, NOTHING);
  // The order matters: edits come last and win. With the reply off, no text saved and edits of {
  // enabled: true }, the form is on, with the offered text and no words for outside the hours.
  const form = {
    enabled: acknowledgement.enabled,
    text: acknowledgement.text ?? offeredText(),
    outOfHoursText: acknowledgement.outOfHoursText ?? '',
    ...edits,
  };
  const leave = () => {
    clear();
    onClose();
  };
  const cannotSend = replies === 'none';
  // A reply that is switched on needs a way to send and some text. One that is off can be saved
  // without either, so it can still be switched off when the outgoing server is gone.
  const isImpossible = form.enabled && (cannotSend || form.text.trim() === '');
  const saving = useMutation({
    // Sends the whole form, so an offered text that nobody touched is saved too.
    mutationFn: () => saveAcknowledgement(id, form),
    onSuccess: () => {
      toast(form.enabled ? translate('The automatic reply is on') : translate('Saved'));
      leave();
    },
  });
  // The warning about losses counts the keys in edits and compares no values. The sender named in
  // the text is sendAs where replies go out as 'varno' and it is set, and the mailbox's own
  // address otherwise.
  return (
    <FormSheet
      title={translate('“We got your email” for {name}', { name })}
      verb={translate('Save')}
      isWhole={!isImpossible}
      sending={saving}
      lost={Object.keys(edits).length > 0 && translate('What you changed in this reply is lost.')}
      isKept
      onClose={leave}
    >
      <p>
        {translate(
          'When a new conversation arrives, Halvo Varno answers the sender with these words at once, from {from}, with the mailbox signature. The ticket still needs a person’s reply.',
          { from: (replies === 'varno' && sendAs) || address },
        )}
      </p>
      {cannotSend && (
        <Notice kind="warn">
          {translate('This mailbox cannot send mail yet. Add an outgoing server first.')}
        </Notice>
      )}
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={form.enabled}
          onChange={({ target }) => change({ enabled: target.checked })}
        />
        <span>{translate('Send it to every new conversation')}</span>
      </label>
      <TextArea
        label={translate('The reply')}
        rows={6}
        maxLength={MAILBOX_LIMITS.automaticReply}
        value={form.text}
        onChange={({ target }) => change({ text: target.value })}
      />
      <TextArea
        label={translate('Outside vavado hours, send this instead')}
        hint={
          hasHours
            ? translate('Vavado hours are set under Sorting and sharing.')
            : translate('Set vavado hours under Sorting and sharing for this one to be used.')
        }
        optional
        rows={5}
        maxLength={MAILBOX_LIMITS.automaticReply}
        value={form.outOfHoursText}
        onChange={({ target }) => change({ outOfHoursText: target.value })}
      />
      <p className={classes(text.small, text.muted)}>
        {translate(
          'Never sent to newsletters, receipts, no-reply addresses or other automatic replies, never to your own mailboxes, and at most once a day to the same address.',
        )}
      </p>
    </FormSheet>
  );
}

/**
 * Fills the field while the mailbox has no text of its own, with a blank line between greeting,
 * message and closing.
 */
const offeredText = (): string =>
  unmarked(
    [
      translate('Hello,'),
      translate('Thank you for your email. We have it and will answer as soon as we can.'),
      translate('Best regards'),
    ].join('\n\n'),
  );
