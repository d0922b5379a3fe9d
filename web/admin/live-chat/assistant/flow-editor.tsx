/*
 * Draws the editor of the chat tree and saves the tree as a whole. What is shown is the unsent
 * tree, or else the saved one, or else an empty one; each change builds a new tree and puts it
 * into the store of unsent forms together with the version from which editing began. Saving checks
 * the tree, stores it and sends a trimmed copy. When the answer comes, the unsent tree is either
 * cleared or, if it was changed meanwhile, merged with the answer and based on the new version.
 */
import { useMutation } from '@tanstack/react-query';
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import {
  CHAT_FLOW_LIMITS,
  checkChatFlow,
  type LiveChatFlow,
  type LiveChatStep,
} from '#shared/vocabulary/chat-flow.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { NewerSavedChoices } from '../newer-saved.tsx';
import { isNewerSaved } from '../queries.ts';
import style from './assistant.module.css';
import { addStep, emptyLiveChatFlow, putStep, refillFlow, removeStep, trimmedFlow } from './flow-changes.ts';
import { FlowStep } from './flow-step.tsx';
import { saveFlow, useSavedFlow } from './queries.ts';

/** `basedOn`: the saved version from which it was begun. */
type Edited = { tree: LiveChatFlow; basedOn: number };
/**
 * Without a `tree` the form counts as untouched, and the editor shows what the query holds.
 */
const NOT_EDITED: Partial<Edited> = {};

/** The steps that Halvo Qimo takes the website's visitors through. Saved by itself. */
export function LiveChatFlowEditor() {
  const saved = useSavedFlow();
  const { form, store, wasWritten, clear } = useUnsentForm('live-chat-steps', NOT_EDITED);
  // Problems are worked out on every draw but shown only after a first attempt to save, so a step
  // just added is not marked at once. They then vanish one by one as they are mended.
  const [marks, setMarks] = useState(false);
  const list = useRef<HTMLOListElement>(null);
  const toast = useToast();
  const flow = form.tree ?? saved.data?.tree ?? emptyLiveChatFlow;
  const version = saved.data?.version ?? 0;
  // Follows the loaded version until the first edit, which stores it. If version 4 was edited and
  // the query later holds 5, this stays 4. A tree that was never saved counts as 0.
  const { basedOn = version } = form;
  const setEdited = (tree: LiveChatFlow) => store.set({ tree, basedOn });
  const problems = checkChatFlow(flow);
  const isSound = Object.keys(problems).length === 0;
  // Problems of the tree as a whole go above the steps; the others are looked up by step id and
  // shown at their step.
  const ofTree = problems.nodes ?? problems.root;
  const saving = useMutation({
    // Trimming happens only on the way out. The store keeps the tree as typed, so it can be
    // compared by identity with what was sent.
    mutationFn: async (sent: Edited) => saveFlow(trimmedFlow(sent.tree), sent.basedOn),
    onSuccess: (answer, { tree: sent }) => {
      // Read from the store at this moment, because `form` may be older than what was typed while
      // the answer was on its way. If the form was cleared meanwhile, `sent` stands in and it is
      // simply cleared again.
      const { tree: now = sent } = store.get();
      if (now === sent) clear();
      else {
        // The answer's version becomes the base along with its steps. With the old base, the next
        // save would claim to start from a version that this very save has replaced.
        const tree = refillFlow(now, sent, answer.tree ?? emptyLiveChatFlow);
        store.set({ tree, basedOn: answer.version ?? 0 });
      }
      setMarks(false);
      toast(translate('Saved'));
    },
  });

  /** Once the steps are as they will be. */
  const focusStep = (place: number) =>
    requestAnimationFrame(() => list.current?.children[place]?.querySelector('select')?.focus());

  // `replaced` is the version this save claims to build on: the one where editing began for the
  // ordinary button, the one the query holds now for replacing a newer tree.
  function save(replaced: number) {
    setMarks(true);
    if (!isSound) return;
    const edited = { tree: flow, basedOn: replaced };
    // Stored before sending, so that after a failure the form keeps the version just chosen and
    // another press of the button sends the same one.
    store.set(edited);
    saving.mutate(edited);
  }
  function takeSaved() {
    clear();
    saving.reset();
  }

  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Halvo Qimo steps')}</h2>
      <p>
        {translate(
          'Halvo Qimo walks visitors through these steps. Ending with “Hand to a person” marks the chat as a hot lead and tells the people you chose.',
        )}
      </p>
      <ErrorNotice error={saved.error ?? saving.error} />
      {isNewerSaved(saving.error) && (
        <NewerSavedChoices
          onTake={() => {
            // Resetting the save takes the notice away together with the pressed button, so the
            // focus needs a new place.
            takeSaved();
            focusStep(0);
          }}
          onReplace={() => {
            save(version);
            focusStep(0);
          }}
        />
      )}
      {wasWritten && <BegunEarlier onAfresh={takeSaved} />}
      {saved.isPending && <SkeletonRows rows={2} />}
      {marks && ofTree && <Notice kind="error">{ofTree}</Notice>}
      {flow.nodes.length > 0 && (
        <Select
          label={translate('First step')}
          value={flow.root ?? ''}
          onChange={({ target }) => setEdited({ ...flow, root: target.value || null })}
        >
          {flow.root === null && <option value="">{translate('Choose…')}</option>}
          {flow.nodes.map((step, place) => (
            <option key={step.id} value={step.id}>
              {stepName(step, place)}
            </option>
          ))}
        </Select>
      )}
      <ol ref={list} className={style.entries}>
        {flow.nodes.map((step, place) => (
          <li key={step.id}>
            <FlowStep
              step={step}
              n={place + 1}
              problem={marks ? problems[step.id] : undefined}
              others={flow.nodes.flatMap((other, at) =>
                other.id === step.id ? [] : { id: other.id, name: stepName(other, at) },
              )}
              onChange={(next) => setEdited(putStep(flow, place, next))}
              onRemove={() => {
                setEdited(removeStep(flow, step.id));
                // One step fewer remains, so the last place is the old length less two. Removing
                // the third of three focuses place 1; removing the only one gives -1, where
                // nothing is found and nothing focused.
                focusStep(Math.min(place, flow.nodes.length - 2));
              }}
            />
          </li>
        ))}
      </ol>
      {marks && !isSound && (
        <p className={text.small}>{translate('Fix the marked steps, then save again.')}</p>
      )}
      <footer>
        <Button
          variant="secondary"
          icon={<Plus />}
          disabled={!saved.data || flow.nodes.length >= CHAT_FLOW_LIMITS.steps}
          onClick={() => {
            setEdited(addStep(flow));
            // `flow` is still the tree before the addition, so its length is the place of the new
            // step: with two steps, place 2.
            focusStep(flow.nodes.length);
          }}
        >
          {translate('Add a step')}
        </Button>
        <Button disabled={!saved.data} busy={saving.isPending} onClick={() => save(basedOn)}>
          {translate('Save tree')}
        </Button>
        {saved.data && (
          <span className={classes(text.small, text.muted)}>
            {saved.data.version === null
              ? translate('Not saved yet')
              : translate('Version {n}', { n: saved.data.version })}
          </span>
        )}
      </footer>
    </section>
  );
}

const FEW_WORDS = 5;

function stepName({ text }: LiveChatStep, place: number): string {
  // Empty text splits into one empty word, which joins to nothing and so falls back to “(empty)”.
  // “How can we help you today” becomes “How can we help you”.
  const words = text.trim().split(/\s+/).slice(0, FEW_WORDS).join(' ') || translate('(empty)');
  return translate('Step {n}: {words}', { n: place + 1, words });
}
