/** Which new e-mail is open. The frame shows its composer, so it stays where the person goes. */
import type { CrmOutboxEmail } from '#shared/records/crm.ts';
import type { EmailDraft } from '#shared/records/emails.ts';
import { createStore } from '#web/foundation/store.ts';
import {
  contentOf,
  type EmailForm,
  isWritten,
  NOTHING,
  newForm,
  type UnsentEmail,
  writtenForms,
} from './unsent-email.ts';

export type Composing = {
  form: EmailForm;
  /** To be attached at once. */
  files?: File[];
  /** The form as it was before: the other drafts are no matter, and neither is where to begin. */
  isBack?: boolean;
  /** The CRM has made it ready. */
  prepared?: PreparedEmail;
};

export type PreparedEmail = {
  item: CrmOutboxEmail['item'];
  /** Somebody thought better of it. */
  onClose: () => void;
  onSent: (arrived: boolean) => void;
};

export const composing = createStore<Composing | null>(null);

/** Goes on with what was not sent yet, or begins a new one. */
export function composeEmail(writer: string): void {
  const last = writtenForms(writer).find(({ store }) => store.get().draft === null);
  composing.set({ form: last ?? newForm(writer) });
}

/** For an address or with files. What was begun before is the first of the drafts there. */
export function composeNewEmail(writer: string, content: Partial<UnsentEmail>, files?: File[]): void {
  closeComposer();
  composing.set({ form: newForm(writer, content), files });
}

/** With a saved draft, or with what this device has made of it since. */
export function composeDraft(writer: string, draft: EmailDraft): void {
  const begun = writtenForms(writer).find(({ store }) => store.get().draft?.id === draft.id);
  composing.set({ form: begun ?? newForm(writer, contentOf(draft)) });
}

/** Nothing that was written goes with it. */
export function closeComposer(): void {
  const open = composing.get();
  composing.set(null);
  if (open && open.form.store.get().held === null && !isWritten(open.form.store.get())) {
    open.form.store.set(NOTHING);
  }
}
