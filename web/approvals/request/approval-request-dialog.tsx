/*
 * Fills in and sends an approval request, either as a new card in a conversation or as an earlier
 * request that goes again. The draft lives in useUnsentForm; type, texts, approvers and rule are
 * worked out on each render from the draft, with the type's own settings wherever the draft has
 * nothing. Edits go back through change, or through fill for what belongs to one type. Sending
 * reads the texts into values, checks them, then posts a card or resends, and the draft is cleared
 * only once that has succeeded.
 */
import { useMutation } from '@tanstack/react-query';
import { useRef } from 'react';
import type { ApprovalRequest, ApprovalType } from '#shared/records/approvals.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { type ApprovalRule, checkApprovalValues } from '#shared/vocabulary/approvals.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import { GuestReaders } from '#web/chat/public/guest-readers.tsx';
import type { OfMessage } from '#web/chat/public/in-chat.ts';
import { postCard } from '#web/chat/public/post-card.ts';
import { PostedEarlier, wasPostedEarlier } from '#web/chat/public/posted-earlier.tsx';
import { useKeptFiles } from '#web/files/public/kept-files.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStillThere } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { BegunEarlier, tooLong, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { actAsRequester, approvalTypeKey, useApprovalTypes } from '../queries.ts';
import { approvalTypeName } from '../words.ts';
import { ApprovalFieldInput } from './approval-field-input.tsx';
import { ApproverChoice } from './approver-choice.tsx';
import { approvalFormValues, type FormTexts, readApprovalValues } from './form-values.ts';
import style from './request.module.css';

/** What was chosen and filled in for one type. What is absent is as the type has it. */
type Filled = { texts?: FormTexts; approverIds?: readonly string[]; rule?: ApprovalRule };
/**
 * This is what the unsent draft holds. Only choices that were made are stored under byType, so an
 * untouched part goes on following its type.
 */
type Form = {
  title: string;
  /** Empty: the first. */
  typeKey: string;
  /** Whoever tries another type finds their words again when they come back. */
  byType: Readonly<Record<string, Filled>>;
  files: readonly FileInfo[];
};

type ApprovalRequestDialogProps = {
  conversation: OfMessage['conversation'];
  /** What it is about, as typed behind the command. */
  text?: string;
  /** A request that goes again, with other words. */
  resend?: { messageId: string; request: ApprovalRequest; onSent: (request: ApprovalRequest) => void };
  onClose: () => void;
};

/** Asks colleagues to approve something. */
export function ApprovalRequestDialog(props: ApprovalRequestDialogProps) {
  const { conversation, text: typed = '', resend, onClose } = props;
  const me = useMe().me.membership?.id ?? '';
  const types = useApprovalTypes();
  // Names the draft. A resend includes the version, so words begun for version 1 are not offered
  // for version 2. A new request includes the conversation and the words behind the command, so
  // each such pair has a draft of its own.
  const place = resend ? `${resend.messageId}.${resend.request.version}` : `${conversation.id}.${typed}`;
  const unsent = useUnsentForm<Form>(`approval.${place}`, {
    title: resend?.request.title ?? typed,
    typeKey: resend ? approvalTypeKey(resend.request.type) : '',
    byType: {},
    files: [],
  });
  const { form, change, sendOnce, clear, wasWritten, store, keptAs } = unsent;
  // The files belong to the draft: each change to the list is written back into the form.
  const uploads = useKeptFiles(store, keptAs, (files) => change({ files }));
  const fields = useRef<HTMLFormElement>(null);

  // A new request falls back to the first type, both when none was picked and when the stored one
  // no longer exists. A resend has no such fallback, because its values belong to its own type;
  // without that type the form is not shown and cannot be sent.
  const type =
    types.data?.find((one) => approvalTypeKey(one) === form.typeKey) ??
    (resend ? undefined : types.data?.[0]);
  const key = type ? approvalTypeKey(type) : '';
  const filled = form.byType[key] ?? {};
  // Merges into the entry of the current type alone. Changing the rule keeps its texts and
  // approvers, and what was filled in for other types stays.
  const fill = (next: Filled) => change({ byType: { ...form.byType, [key]: { ...filled, ...next } } });
  // The starting texts apply until the first edit, which stores the whole map. Typing 5 as an
  // expense's amount thus also stores its currency, "CAD" by default.
  const texts = filled.texts ?? approvalFormValues(type?.fields ?? [], resend?.request.fields);
  // Only an absent choice falls back to the usual approvers. Someone who unticks everybody has an
  // empty list stored, and the usual ones do not come back.
  const approverIds = useStillThere(filled.approverIds ?? usualApprovers(type, conversation, me));
  const rule = filled.rule ?? type?.rule ?? 'any';
  const isQuestion = type?.kind === 'question';
  // A resend carries title, values and version but no files, so it offers no place for them.
  const takesFiles = !resend && type?.attachments === true;

  const sending = useMutation({
    mutationFn: async () => {
      // The button is disabled without a type; this return also lets TypeScript treat type as
      // defined below.
      if (!type) return undefined;
      const title = form.title.trim();
      const values = readApprovalValues(type.fields, texts);
      const checked = checkApprovalValues(type.fields, values);
      // Thrown before anything is sent. The mutation turns it into sending.error, which the notice
      // at the top of the form shows.
      if (!checked.ok) throw new UserError(checked.message);
      if (resend) {
        const { messageId, request, onSent } = resend;
        const { version } = request;
        // The version says which state of the request was edited. The approvers and the rule are
        // not sent again. The updated request goes to the caller through onSent, and the undefined
        // returned next tells onSuccess that no card was posted.
        onSent(await actAsRequester(messageId, { action: 'resend', title, values, version }));
        return undefined;
      }
      // A type without an id is named by its kind, any other by its id. With a single approver the
      // rule is left out, since "any" and "all" would mean the same; spreading false adds nothing.
      const approval = {
        type: type.id === undefined ? type.kind : { id: type.id },
        title,
        values,
        approverIds,
        ...(approverIds.length > 1 && { rule }),
      };
      const fileIds = takesFiles ? uploads.ready.map(({ id }) => id) : [];
      return sendOnce({ approval, fileIds }, (request) => postCard(conversation.id, request));
    },
    onMutate: store.get,
    // onMutate returned the form as it stood when sending began, and it arrives here as submitted.
    // If the store holds another object by now, the draft was changed meanwhile and is kept, with
    // the dialog open. The dialog also stays open for a card that had been posted earlier, so that
    // PostedEarlier can say so. A resend gives no sent card and passes the first test.
    onSuccess: (sent, _, submitted) => {
      if ((sent && wasPostedEarlier(sent)) || store.get() !== submitted) return;
      uploads.clear(uploads.ready);
      clear();
      onClose();
    },
  });
  const isBusy = sending.isPending;
  // A title of spaces does not count. A resend needs no approvers here, as it does not show that
  // choice. Uploads hold the button back only if the chosen type takes files, so a failed one does
  // not block a type without them.
  const isReady =
    type !== undefined &&
    form.title.trim() !== '' &&
    !tooLong(form.title, LONGEST_TITLE) &&
    (resend !== undefined || approverIds.length > 0) &&
    !(takesFiles && (uploads.busy || uploads.failed));
  // The send button stands in the footer, outside the form, and therefore asks for the form's
  // validity through the ref. The form's own submit event is cancelled, so it neither reloads the
  // page nor sends.
  return (
    <Drawer
      open
      onClose={() => {
        // While a request is on its way the drawer stays open, so that its outcome has a place to
        // appear.
        if (!isBusy) onClose();
      }}
      title={resend ? translate('Edit and send again') : translate('Ask for approval')}
      footer={
        <>
          <Button
            busy={isBusy}
            disabled={!isReady}
            onClick={() => {
              // A day that is only half there has no value, and would be left out without a word.
              if (fields.current?.reportValidity()) sending.mutate();
            }}
          >
            {resend ? translate('Send again') : translate('Send request')}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form ref={fields} onSubmit={(event) => event.preventDefault()}>
        <fieldset className={panel.column} disabled={isBusy}>
          {wasWritten && (
            <BegunEarlier
              onAfresh={() => {
                // Starting afresh drops the uploaded files as well as the words, since both are
                // part of the draft.
                uploads.removeAll();
                clear();
              }}
            />
          )}
          <ErrorNotice error={sending.error ?? types.error} />
          {sending.data && <PostedEarlier sent={sending.data} onShow={onClose} />}
          {types.isPending && <SkeletonRows rows={3} />}
          {!resend && types.data && (
            <Select
              label={translate('What is it for?')}
              value={key}
              onChange={({ target }) => change({ typeKey: target.value })}
            >
              {types.data.map((one) => (
                <option key={approvalTypeKey(one)} value={approvalTypeKey(one)}>
                  {approvalTypeName(one)}
                </option>
              ))}
            </Select>
          )}
          {type && (
            <>
              <TextField
                autoFocus
                dir="auto"
                label={isQuestion ? translate('Question') : translate('Title')}
                placeholder={
                  isQuestion ? translate('Can we close at 3 on Friday?') : translate('Time off in November')
                }
                maxLength={LONGEST_TITLE}
                error={tooLong(form.title, LONGEST_TITLE)}
                value={form.title}
                onChange={({ target }) => change({ title: target.value })}
              />
              {type.fields.map((field) => (
                <ApprovalFieldInput
                  key={`${key}.${field.key}`}
                  field={field}
                  texts={texts}
                  onChange={(name, value) => fill({ texts: { ...texts, [name]: value } })}
                />
              ))}
              {!resend && <ApproverChoice {...{ conversation, approverIds, rule }} onChange={fill} />}
              {takesFiles && (
                <div className={style.files}>
                  <span className={style.legend}>{translate('Receipts or quotes')}</span>
                  <AttachButton uploads={uploads} />
                  <UploadTray
                    uploads={uploads}
                    naming={() => ({
                      where: 'chat',
                      subject: form.title,
                      text: Object.values(texts).filter(Boolean).join('\n'),
                    })}
                  />
                </div>
              )}
              <WhoReads conversation={conversation} />
            </>
          )}
        </fieldset>
      </form>
    </Drawer>
  );
}

/**
 * Read only while rendering, by which time the whole module has run, so it may stand below the
 * component. maxLength limits typing but not a value set by code, such as words taken from the
 * command, which is why tooLong checks the length too.
 */
const LONGEST_TITLE = 120;

/**
 * The approvers that the type suggests, in its order, without the person asking and without those
 * who cannot read this conversation. If a type names A, B and the asker, and B cannot read here,
 * only A is left. No type gives an empty list.
 */
const usualApprovers = (
  type: ApprovalType | undefined,
  conversation: OfMessage['conversation'],
  me: string,
): readonly string[] =>
  (type?.approvers ?? [])
    .map(({ membershipId }) => membershipId)
    .filter((id) => id !== me && canRead(id, conversation));

/**
 * Tells the reader who will see the card before it is sent. The promise that it stays inside is
 * made only when the conversation has no guests; otherwise the guests are pointed out instead.
 */
function WhoReads({ conversation: { kind, title, guests } }: Pick<OfMessage, 'conversation'>) {
  return (
    <p className={classes(text.small, text.muted)}>
      {guests === 0 &&
        (kind === 'channel'
          ? translate('Posted in #{title}; everyone there can see it. It stays inside your vavado.', {
              title,
            })
          : translate(
              'Posted in this conversation; everyone there can see it. It stays inside your vavado.',
            ))}
      {guests > 0 && (
        <>
          {kind === 'channel'
            ? translate('Posted in #{title}; everyone there can see it.', { title })
            : translate('Posted in this conversation; everyone there can see it.')}
          {' · '}
          <GuestReaders guests={guests} />
        </>
      )}
    </p>
  );
}
