/*
 * Shows one setup while it is written, as a draft to look over, and after approval. `SetupReview`
 * loads it and shows either a waiting text or `Written`, with the change sheet beside them so that
 * it outlasts the switch between the two. `Written` holds four requests: approve, apply again,
 * keep or leave out an item, and try again. Approving takes two steps, as the button just opens a
 * dialog and its confirmation sends the request. What can be pressed follows from `status`, `work`
 * and `stage`.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { QimoSetup, SetupApplied } from '#shared/records/qimo-setup.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Loading, SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { saveProfile, useProfile } from '../settings/queries.ts';
import { SetupChangeSheet } from './change-sheet.tsx';
import { applyAgain, approveSetup, changeItem, improveSetup, useSetup } from './queries.ts';
import style from './setup.module.css';
import { type ChangeItem, SetupParts } from './setup-parts.tsx';
import { appliedText } from './setup-words.ts';

/**
 * `onNew` is passed down to the button offered once the setup is approved; starting a new one is
 * left to the parent.
 */
type SetupReviewProps = { id: string; onNew: () => void };

/** What Halvo Qimo suggests. Nothing of it takes effect before somebody approves it. */
export function SetupReview({ id, onNew }: SetupReviewProps) {
  const { data, error, isPending } = useSetup(id);
  const [isChanging, setChanging] = useState(false);
  // Data goes first: when a later poll fails, the setup already loaded stays on screen. The error
  // takes its place only where there is no data at all.
  if (!data) return isPending ? <SkeletonRows rows={4} /> : <ErrorNotice error={error} />;
  const { setup } = data;
  // Revision 0 gives the waiting text for a first writing, a higher one the text for a change.
  // Questions go to the sheet for a draft alone; without them it shows a single field for free
  // words.
  return (
    <div className={style.review}>
      {setup.work === 'generating' ? (
        <BeingWritten isChanging={setup.revision > 0} />
      ) : (
        <Written setup={setup} onNew={onNew} onChange={() => setChanging(true)} />
      )}
      {/* It stays while somebody writes in it, whatever a colleague does with the set-up. */}
      <SetupChangeSheet
        open={isChanging}
        id={id}
        questions={setup.status === 'draft' ? setup.questions : []}
        onClose={() => setChanging(false)}
      />
    </div>
  );
}

const BeingWritten = ({ isChanging }: { isChanging: boolean }) => (
  <div className={style.writing}>
    <Loading label={isChanging ? translate('Changing your setup…') : translate('Working out your setup…')} />
    <p className={classes(text.small, text.muted)}>
      {translate('This takes a minute or two. You can leave this page; it will be here when you come back.')}
    </p>
  </div>
);

/**
 * `onChange` here opens the sheet. The `onChange` that `SetupParts` gets is another one, for a
 * single item.
 */
type WrittenProps = { setup: QimoSetup; onNew: () => void; onChange: () => void };

/**
 * Appears for each `work` but 'generating', so it has to cope with a setup that is still
 * extending, has failed or is approved. A complete draft has its buttons open. While it is
 * extending, approving and changing are disabled, though items can already be kept or left out.
 * After a failure the footer of a draft is gone and `Summary` offers to try again.
 */
function Written({ setup, onNew, onChange }: WrittenProps) {
  // A setup without a `stage` counts as complete. Without this default it would show the writing
  // row and its approve button would stay disabled.
  const { id, status, work, stage = 'complete', questions, content } = setup;
  const toast = useToast();
  const [isApproving, setApproving] = useState(false);
  /** Of the last press in this view. */
  const [applied, setApplied] = useState<SetupApplied | null>(null);
  // Both ways of applying end here, so a press on either shows its own result and the same toast.
  const take = (answer: { applied: SetupApplied }) => {
    setApplied(answer.applied);
    toast(translate('Setup applied'));
  };
  // Sends the id and no list of items: what is kept or left out has already gone to the server,
  // press by press, through `changeItem`.
  const approving = useMutation({
    mutationFn: () => approveSetup(id),
    onSuccess: take,
    // Closes the dialog after a failure too, because the error is shown on the page behind it and
    // not in the dialog.
    onSettled: () => setApproving(false),
  });
  const applyingAgain = useMutation({ mutationFn: () => applyAgain(id), onSuccess: take });
  // Nothing is switched ahead of the answer. Until it arrives, the row keeps its old state and its
  // button is busy.
  const changingItem = useMutation({ mutationFn: (change: ChangeItem) => changeItem(id, change) });
  const tryingAgain = useMutation({ mutationFn: () => improveSetup(id) });

  const isDraft = status === 'draft';
  const isComplete = stage === 'complete';
  // True when approving would start an automatic reply. The footer then drops its promise that no
  // email is sent, and the dialog adds a warning. A reply that is empty, or whose settings are
  // left out, leaves the promise standing.
  const keepsReply = Boolean(content.varno?.include && content.varno.acknowledgement);
  // Gathers the items of all parts to see whether there is anything to apply; with each one left
  // out, approving is disabled. The settings may be missing, which is why the check reads
  // `item?.include`.
  const items = [...content.varnoCategories, ...content.varnoRules, ...content.savedReplies, content.varno];
  const keepsAny = items.some((item) => item?.include);
  // After a press in this view its fresh answer wins. Once the view has been taken down, by a
  // reload or a rewrite, `applied` starts at null again and the stored result is shown.
  const result = applied ?? setup.varnoApplied;
  // `changingItem.variables` is set while that request is pending, so its `id` can be read there;
  // afterwards null takes the busy mark away. The one error notice goes through the four requests
  // in a fixed order, so an error from approving covers one from an item until approving is tried
  // again.
  return (
    <>
      <Summary
        setup={setup}
        tryAgain={{
          busy: tryingAgain.isPending,
          onPress: () => tryingAgain.mutate(),
        }}
      />
      {!isComplete && work !== 'failed' && (
        <div className={style.writing}>
          <Loading
            label={translate(
              'Your categories and rules are ready. Writing saved replies and the welcome reply…',
            )}
          />
          <p className={classes(text.small, text.muted)}>
            {translate('You can look through what is here while the rest is written.')}
          </p>
        </div>
      )}
      <ProfileDraft draft={setup.profileDraft} />
      {isDraft && questions.length > 0 && (
        <div className={style.block}>
          <h3>{translate('Questions that would make this fit better')}</h3>
          <ul>
            {questions.map((question) => (
              <li key={question}>
                <span dir="auto">{question}</span>
              </li>
            ))}
          </ul>
          <Button variant="secondary" size="sm" disabled={!isComplete} onClick={onChange}>
            {translate('Answer them')}
          </Button>
        </div>
      )}
      <SetupParts
        content={content}
        onChange={isDraft ? (change) => changingItem.mutate(change) : undefined}
        changing={changingItem.isPending ? changingItem.variables.id : null}
      />
      {content.forYou.length > 0 && (
        <div className={style.block}>
          <h3>{translate('Steps only you can do')}</h3>
          <ul>
            {content.forYou.map((step) => (
              <li key={step}>
                <span dir="auto">{step}</span>
              </li>
            ))}
          </ul>
        </div>
      )}
      {content.notPossible.length > 0 && (
        <div className={style.block}>
          <h3>{translate('What Halvo Varno cannot do yet')}</h3>
          <ul>
            {content.notPossible.map(({ asked, answer }) => (
              <li key={asked}>
                <span dir="auto">
                  <b>{asked}:</b> {answer}
                </span>
              </li>
            ))}
          </ul>
        </div>
      )}
      {result && <AppliedNote applied={result} at={setup.varnoAppliedAt} />}
      <ErrorNotice
        error={approving.error ?? applyingAgain.error ?? changingItem.error ?? tryingAgain.error}
      />
      {isDraft && work !== 'failed' && (
        <footer className={style.foot}>
          {!isComplete && (
            <p className={text.muted}>
              {translate('You can approve once the rest of the setup is written.')}
            </p>
          )}
          <p className={classes(text.small, text.muted)}>
            {keepsReply
              ? translate(
                  'Applying adds what Halvo Varno does not have yet. It never changes or removes what you already have.',
                )
              : translate(
                  'Applying adds what Halvo Varno does not have yet. It never changes or removes what you already have, and it sends no email.',
                )}
          </p>
          <div className={style.buttons}>
            <Button disabled={!keepsAny || !isComplete} onClick={() => setApproving(true)}>
              {translate('Approve and apply')}
            </Button>
            <Button variant="secondary" disabled={!isComplete} onClick={onChange}>
              {translate('Change this setup')}
            </Button>
          </div>
        </footer>
      )}
      {status === 'approved' && (
        <footer className={style.buttons}>
          <Button variant="secondary" busy={applyingAgain.isPending} onClick={() => applyingAgain.mutate()}>
            {translate('Apply again')}
          </Button>
          <Button variant="secondary" onClick={onNew}>
            {translate('Start a new setup')}
          </Button>
        </footer>
      )}
      <ConfirmDialog
        open={isApproving}
        title={translate('Approve and apply this setup?')}
        text={
          <>
            <p>
              {translate(
                'Halvo Varno adds the categories, rules, saved replies and settings you kept that it does not have yet. Nothing you already have changes.',
              )}
            </p>
            {keepsReply && (
              <p>
                <b>{translate('“We got your email” replies will start sending:')}</b>{' '}
                {translate(
                  'every new conversation in a mailbox that has none yet gets the reply you read above, at once. You can switch it off under Mailboxes.',
                )}
              </p>
            )}
          </>
        }
        confirmLabel={translate('Approve and apply')}
        busy={approving.isPending}
        onConfirm={() => approving.mutate()}
        onCancel={() => setApproving(false)}
      />
    </>
  );
}

/**
 * `tryAgain` comes from `Written`, which owns the request and shows its error; this part just
 * draws the button.
 */
type SummaryProps = { setup: QimoSetup; tryAgain: { busy: boolean; onPress: () => void } };

/**
 * Tells the title, the state and a failure of the setup. A sample's badge goes before its status,
 * so a demo setup says “Sample” even when approved; others say “Applied” when approved and “To
 * look over” otherwise. The badges belong to the title and are missing without one. A failure is
 * told whatever the status, but “Try again” is offered on a draft alone.
 */
function Summary({ setup, tryAgain }: SummaryProps) {
  // `workError` may be empty although `work` is 'failed'; a general sentence then stands in for
  // the specific one.
  const { title, summary, engine, status, work, workError } = setup;
  return (
    <div className={style.summary}>
      {title && (
        <p>
          <b dir="auto">{title}</b> {engine.demo && <Badge tone="peach">{translate('Sample')}</Badge>}
          {!engine.demo && status === 'approved' && (
            <Badge tone="good" dot>
              {translate('Applied')}
            </Badge>
          )}
          {!engine.demo && status !== 'approved' && <Badge tone="lemon">{translate('To look over')}</Badge>}
        </p>
      )}
      {summary && <p dir="auto">{summary}</p>}
      {engine.demo && (
        <Notice kind="warn">
          {translate('This is a sample made without an AI engine, so it is not about your vavado.')}
        </Notice>
      )}
      {work === 'failed' && (
        <Notice kind="error">
          {workError ? translate(QIMO_WORK_ERRORS[workError]) : inEnglish('Something went wrong.')}
        </Notice>
      )}
      {work === 'failed' && status === 'draft' && (
        <div className={style.buttons}>
          <Button variant="secondary" size="sm" busy={tryAgain.busy} onClick={tryAgain.onPress}>
            {translate('Try again')}
          </Button>
        </div>
      )}
    </div>
  );
}

/** Only while the team has told nothing of its business itself. */
function ProfileDraft({ draft }: { draft: QimoSetup['profileDraft'] }) {
  const { data } = useProfile();
  const toast = useToast();
  const saving = useMutation({
    mutationFn: saveProfile,
    onSuccess: () => toast(translate('Profile saved')),
  });
  // Until `data` is there nobody can tell whether the team has a profile, and the block would
  // flash up for teams that do. The return has to stay below the hooks, since React needs the same
  // hooks to run on each render.
  if (!draft || !data || data.profile) return null;
  const { businessName, whatWeDo, customers } = draft;
  // Name and customers are left out when empty. The button saves the whole draft as it stands;
  // there is no field here to change it first.
  return (
    <div className={style.block}>
      <h3>{translate('About your business')}</h3>
      <p className={text.muted}>
        {translate(
          'Halvo Qimo wrote this from what you said. It helps every setup and reply draft fit your business.',
        )}
      </p>
      <p dir="auto">
        {businessName && <b>{businessName}.</b>} {whatWeDo}
      </p>
      {customers && <p>{translate('Customers: {customers}', { customers })}</p>}
      <ErrorNotice error={saving.error} />
      <Button variant="secondary" size="sm" busy={saving.isPending} onClick={() => saving.mutate(draft)}>
        {translate('Use this profile')}
      </Button>
    </div>
  );
}

/**
 * Tells what applying added and when, followed by its notes. One category and two saved replies
 * give “Added 1 category, 2 saved replies.”, and the time comes after it with a full stop of its
 * own, or not at all when `at` is null. `at` is read from the stored setup even where `applied` is
 * the answer to a press just made.
 */
const AppliedNote = ({ applied, at }: { applied: SetupApplied; at: string | null }) => (
  <Notice kind="ok">
    <p>
      {appliedText(applied)}
      {at && ` ${formatDateTime(at)}.`}
    </p>
    {applied.notes.length > 0 && (
      <ul className={style.notes}>
        {applied.notes.map((note) => (
          <li key={note}>
            <span dir="auto">{translateSaid(note)}</span>
          </li>
        ))}
      </ul>
    )}
  </Notice>
);
