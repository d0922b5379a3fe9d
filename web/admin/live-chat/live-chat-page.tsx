/*
 * Loads the live chat settings and shows their form, placeholder rows while they load, or the
 * reason why they did not. What a person changes is kept as edits in a store for unsent input, and
 * each render lays them over the loaded record to get the visible form. Saving turns the edits
 * into an update, and its answer leaves only what was typed since. When a save is refused because
 * newer questions were stored, the person either takes those or saves over them. The steps and the
 * knowledge have editors that save on their own.
 */
import { useMutation } from '@tanstack/react-query';
import { type KeyboardEvent, useRef, useState } from 'react';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import { LIVE_CHAT_LIMITS } from '#shared/vocabulary/live-chat.ts';
import { ApiError } from '#web/foundation/api.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { LiveChatAiAnswersSection } from './assistant/ai-answers-section.tsx';
import { LiveChatFlowEditor } from './assistant/flow-editor.tsx';
import { LiveChatKnowledgeEditor } from './assistant/knowledge-editor.tsx';
import { LiveChatCountriesSection } from './countries/countries-section.tsx';
import { LiveChatDesignSection } from './design-section.tsx';
import {
  changedParts,
  checkLiveChatDesign,
  designOf,
  type Edits,
  editsSince,
  formOf,
  type LiveChatForm,
  updateFrom,
  withEdits,
  withoutQuestions,
} from './form.ts';
import style from './live-chat.module.css';
import { NewerSavedChoices } from './newer-saved.tsx';
import { PreviewCard } from './preview-card.tsx';
import { isNewerSaved, saveLiveChat, useLiveChat } from './queries.ts';
import { checkPreChatQuestions } from './questions.ts';
import { PreChatQuestionsSection } from './questions-section.tsx';
import { WebsiteCard } from './website-card.tsx';

/**
 * One object for all renders; a literal in the hook call would be a new one each time.
 */
const NO_EDITS: Edits = {};

const isForbidden = (error: unknown) => error instanceof ApiError && error.status === 403;

/** Where an organization sets up the chat on its website. */
export function LiveChatSettingsPage() {
  // Once there is a record the form is shown, even if `error` is set as well. The error takes its
  // place only without a record.
  const { data: record, error } = useLiveChat();
  return (
    <>
      <PageHead
        title={translate('Live chat')}
        lead={translate(
          'A chat bubble for your website. Each chat becomes a ticket in the Inbox; your replies reach the visitor in the chat, and the team discussion never does.',
        )}
      />
      {record && <LiveChatSetUp record={record} />}
      {!record && !error && <SkeletonRows />}
      {!record && <Failure error={error} />}
    </>
  );
}

/**
 * Serves loading and saving alike. Missing rights get an explanation of their own, as trying again
 * would not help.
 */
const Failure = ({ error }: { error: unknown }) =>
  isForbidden(error) ? (
    <Notice kind="info">{translate('Only Owners and Administrators can set up live chat.')}</Notice>
  ) : (
    <ErrorNotice error={error} />
  );

/**
 * Mounted only when a record is there, so the hooks below need no case for a missing one.
 */
function LiveChatSetUp({ record }: { record: LiveChatSettings }) {
  const toast = useToast();
  // Either one leaves out the design, the questions, the two editors and the preview. Edits of
  // those parts made earlier stay in the store and are still saved.
  const isPhone = usePhoneLayout() || isNativeApp();
  // What is stored is not the whole form but the changes alone. `edits` is their state as of this
  // render, while `store.get()` also has what was set since.
  const { form: edits, store, wasWritten, clear } = useUnsentForm('live-chat', NO_EDITS);
  // Off until somebody first tries to save, so half-filled fields are not marked while typing, and
  // off again after a successful save.
  const [showsProblems, setShowsProblems] = useState(false);
  // Takes the focus when the choice about newer questions goes away together with the button that
  // was pressed in it.
  const submit = useRef<HTMLButtonElement>(null);
  // Merges into what the store holds at that moment, so two edits before the next render both
  // count.
  const edit = (more: Edits) => store.set((before) => withEdits(before, more));
  const form = formOf(record, edits);
  // Checked in the form in which it is saved, so pill words made of blanks count as missing.
  const designProblems = checkLiveChatDesign(designOf(form));
  const questionProblems = checkPreChatQuestions(form.questions);
  // Only whether there is any problem matters here, so both sets can be spread into one object.
  const isSound = Object.keys({ ...designProblems, ...questionProblems }).length === 0;
  // The edits are handed over as the mutation's variable. So `onSuccess` gets exactly what was
  // sent, whatever has been typed since.
  const saving = useMutation({
    mutationFn: async (sent: Edits) => saveLiveChat(updateFrom(record, sent)),
    // If the name was sent and a greeting was typed before the answer came, the greeting alone is
    // left as an edit.
    onSuccess: (saved, sent) => {
      // What was typed meanwhile stays.
      store.set((now) => editsSince(now, sent, saved));
      setShowsProblems(false);
      toast(translate('Saved'));
    },
  });
  // Saves this person's questions over a colleague's by declaring them based on the version in
  // `record`. The record has to be the newer one by then, or the save rests on the old version
  // again. Edits other than the questions are sent along.
  function replaceQuestions() {
    edit({ questionsBasedOn: record.questionsVersion });
    setShowsProblems(true);
    // Read from the store, because `edits` still belongs to the render before the new
    // `questionsBasedOn` was set. `updateFrom` passes that number on among the plain fields.
    if (isSound && hasWords) saving.mutate(store.get());
  }
  // The three texts that must not be blank. While one of them is, the Save button is disabled.
  // `replaceQuestions` can use this although it stands above, since it runs only after a click.
  const hasWords = [form.name, form.greeting, form.awayText].every((words) => words.trim() !== '');
  // The AI section hands back its whole state. `changedParts` reduces that to the parts that
  // differ from the form, so a single switch does not turn all the others into edits.
  return (
    <div className={style.grid}>
      <div className={style.main}>
        {!record.enabled && (
          <Notice kind="warn">
            {translate('The bubble is off: visitors see nothing until you turn it on.')}
          </Notice>
        )}
        {record.enabled && record.origins.length === 0 && (
          <Notice kind="warn">
            {translate('The bubble shows nowhere yet: name your website under Websites.')}
          </Notice>
        )}
        <form
          noValidate
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the page anew.
            event.preventDefault();
            // Set before the check, so that a try that sends nothing still marks the fields to
            // fix.
            setShowsProblems(true);
            // A second submit while a save is under way is ignored; what was typed in between
            // stays as edits for the next one.
            if (isSound && hasWords && !saving.isPending) saving.mutate(edits);
          }}
        >
          <Failure error={saving.error} />
          {isNewerSaved(saving.error) && (
            <NewerSavedChoices
              onTake={() => {
                // Removes the questions together with the version they were based on, so the form
                // shows those of the record again.
                store.set(withoutQuestions);
                // Clears the refusal, which takes away both the error and this choice.
                saving.reset();
                // All else that was changed is still to be saved.
                submit.current?.focus();
              }}
              onReplace={replaceQuestions}
            />
          )}
          {wasWritten && (
            <BegunEarlier
              onAfresh={() => {
                clear();
                // The error of an earlier try was about edits that are being dropped here, so it
                // goes with them.
                saving.reset();
              }}
            />
          )}
          <ChatCard form={form} onEdit={edit} />
          <LiveChatCountriesSection
            chosen={form.countries}
            hasChosen={record.allowedCountries !== null}
            countryCheck={record.countryCheck}
            onChange={(countries) => edit({ countries })}
          />
          {record.assistant && (
            <LiveChatAiAnswersSection
              assistant={{ ...record.assistant, ...form.assistant }}
              onChange={(next) => edit({ assistant: changedParts(next, form.assistant) })}
            />
          )}
          {isPhone ? (
            <Notice kind="info">
              {translate(
                'Design the chat and choose its questions, the Halvo Qimo steps and what it knows on a computer: open Halvo Varno there, then Settings, Live chat.',
              )}
            </Notice>
          ) : (
            <>
              <LiveChatDesignSection
                form={form}
                logoPath={record.logoPath}
                problems={showsProblems ? designProblems : {}}
                onEdit={edit}
              />
              <PreChatQuestionsSection
                askName={form.askName}
                askEmail={form.askEmail}
                questions={form.questions}
                problems={showsProblems ? questionProblems : {}}
                onAsk={edit}
                onChange={(questions) => {
                  // The version is noted at the first edit of the questions and kept from then on.
                  // Begun at 3, they stay based on 3 even when the record moves on to 4; taking
                  // the record's version each time would hide that a colleague saved in between.
                  const { questionsBasedOn = record.questionsVersion } = edits;
                  edit({ questions, questionsBasedOn });
                }}
              />
              {/* These are saved by themselves, so Enter in one of their fields is no "Save" of the page. */}
              {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
              <div className={style.main} onKeyDown={keepEnter}>
                <LiveChatFlowEditor />
                <LiveChatKnowledgeEditor />
              </div>
            </>
          )}
          <div className={style.foot}>
            <p className={classes(text.small, text.muted)}>
              {translate(
                'An email, when asked, is not verified: Halvo Varno never emails it and never links it to a client by itself. Visitors can send pictures and PDFs (10 MB each), which count towards your storage.',
              )}
            </p>
            {showsProblems && !isSound && (
              <Notice kind="warn">{translate('Fix the marked fields, then save again.')}</Notice>
            )}
            <Button ref={submit} type="submit" busy={saving.isPending} disabled={!hasWords}>
              {translate('Save')}
            </Button>
          </div>
        </form>
        <WebsiteCard record={record} />
      </div>
      {!isPhone && <PreviewCard record={record} form={form} />}
    </div>
  );
}

/**
 * Enter in an input would submit the form around it. Text areas are not inputs, so Enter still
 * starts a new line there, and buttons still react to it.
 */
function keepEnter(event: KeyboardEvent) {
  if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault();
}

type ChatCardProps = { form: LiveChatForm; onEdit: (edits: Edits) => void };

/**
 * Draws the switch and the basic texts, and reports each as it was typed. Trimming waits for
 * `updateFrom`, since doing it here would swallow the blank between two words as soon as it is
 * typed. The websites stay one string for the same reason and are split into lines only for
 * saving. The form has `noValidate`, so `required` blocks nothing by itself; `hasWords` does that
 * for the name, the greeting and the away text.
 */
function ChatCard({ form, onEdit }: ChatCardProps) {
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('The chat')}</h2>
      <label className={controls.choice} data-help="live-chat-switch">
        <input
          type="checkbox"
          checked={form.enabled}
          onChange={({ target }) => onEdit({ enabled: target.checked })}
        />
        <span>{translate('Show the chat bubble on our website')}</span>
      </label>
      <TextField
        label={translate('Name')}
        hint={translate('On the bubble and at the top of the chat.')}
        required
        maxLength={LIVE_CHAT_LIMITS.name}
        value={form.name}
        onChange={({ target }) => onEdit({ name: target.value })}
      />
      <TextArea
        label={translate('Greeting')}
        required
        rows={3}
        maxLength={LIVE_CHAT_LIMITS.greeting}
        value={form.greeting}
        onChange={({ target }) => onEdit({ greeting: target.value })}
      />
      <TextArea
        label={translate('When you’re away')}
        hint={translate('Shown outside your vavado hours (Settings, Sorting and sharing).')}
        required
        rows={3}
        maxLength={LIVE_CHAT_LIMITS.greeting}
        value={form.awayText}
        onChange={({ target }) => onEdit({ awayText: target.value })}
      />
      <TextArea
        label={translate('Websites')}
        hint={translate(
          'Only these websites can show the chat, one per line, such as https://www.example.com. Leave it empty while you try it here.',
        )}
        optional
        rows={3}
        value={form.originsText}
        onChange={({ target }) => onEdit({ originsText: target.value })}
      />
    </section>
  );
}
