import { useRef, useState } from 'react';
import type { CrmOutboxEmail } from '#shared/records/crm.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { postToCrmHost } from '#web/foundation/host/crm-embed.ts';
import { useMe } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { cancelPreparedEmail } from '../new-email/queries.ts';
import { dropForm, type EmailForm, NOTHING } from '../new-email/unsent-email.ts';

const NewEmailComposer = onDemand(
  async () => (await import('../new-email/new-email-composer.tsx')).NewEmailComposer,
);

type CrmOutboxComposeProps = { email: CrmOutboxEmail; onClose: () => void };

/** An invoice or a quote that the CRM has made ready, to look over and to send. The CRM's page hears once what became of it. */
export function CrmOutboxCompose({ email, onClose }: CrmOutboxComposeProps) {
  const writer = useMe().me.membership?.id ?? '';
  const [form] = useState(() => formFor(writer, email));
  const isTold = useRef(false);
  const { id: emailId } = email.item;
  const toast = useToast();
  function tell(sent: boolean) {
    if (!isTold.current) postToCrmHost({ v: 1, type: 'varno:compose-done', emailId, sent });
    isTold.current = true;
  }
  async function cancel() {
    onClose();
    const { sent } = await cancelPreparedEmail(emailId).catch(() => ({ sent: false }));
    tell(sent);
    if (!sent) return;
    dropForm(form);
    toast(translate('This email had been sent already. Look in Sent.'));
  }
  return (
    <NewEmailComposer
      form={form}
      prepared={{
        item: email.item,
        onClose: () => void cancel(),
        onSent: (sent) => {
          tell(sent);
          onClose();
        },
      }}
    />
  );
}

/** Whoever closed it after changing its words finds them when the CRM opens the same e-mail again. */
function formFor(writer: string, { item, file }: CrmOutboxEmail): EmailForm {
  const { id, mailboxId, to, subject, text, client } = item;
  const store = unsentStore(`crm-email.${writer}.${id}`, NOTHING);
  store.set((kept) =>
    kept.changedAt !== ''
      ? { ...kept, files: [file, ...kept.files.filter(({ name }) => name !== file.name)] }
      : {
          ...NOTHING,
          mailboxId: mailboxId ?? '',
          to,
          subject,
          text,
          files: [file],
          client: client && { ...client, url: null },
        },
  );
  // Each opening brings the PDF anew.
  return { name: `crm-email.${writer}.${file.id}`, store };
}
