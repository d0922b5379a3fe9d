/*
 * Clears the person's chats after a question asked in place, without a dialog. Pressing the first
 * button moves step to asking; keeping the chats, or a successful clearing, moves it to back. A
 * failed clearing leaves the question open with the error above it, so it can be tried again. The
 * question opens with the focus on the button that keeps the chats, so pressing Enter straight
 * away deletes nothing.
 */
import { useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './memory.module.css';
import { useClearSibboChats } from './queries.ts';

export function SibboChatsSection() {
  /** `back`: the question is closed, and its button gets the focus again. */
  const [step, setStep] = useState<'start' | 'asking' | 'back'>('start');
  // Held here rather than in the question, so the notice of success is still there when the
  // question has closed.
  const clearing = useClearSibboChats();
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Your chats with Sibbo')}</h2>
      <p>
        {translate(
          'Sibbo keeps your chats for 90 days so you can pick up where you left off. Only you see them.',
        )}
      </p>
      {clearing.isSuccess && <Notice kind="ok">{translate('Your chats are cleared.')}</Notice>}
      <ErrorNotice error={clearing.error} />
      {step === 'asking' ? (
        <div role="group" aria-label={translate('Clear my chats')} className={style.question}>
          <p>{translate('Clear all your chats with Sibbo? This cannot be undone.')}</p>
          <div className={style.buttons}>
            <Button
              variant="danger-solid"
              busy={clearing.isPending}
              onClick={() => clearing.mutate(undefined, { onSuccess: () => setStep('back') })}
            >
              {translate('Clear my chats')}
            </Button>
            <Button
              variant="secondary"
              autoFocus
              disabled={clearing.isPending}
              onClick={() => setStep('back')}
            >
              {translate('Keep them')}
            </Button>
          </div>
        </div>
      ) : (
        <div>
          <Button
            variant="secondary"
            autoFocus={step === 'back'}
            onClick={() => {
              // Takes away the notice or error of the last attempt, which would otherwise stand
              // above the new question.
              clearing.reset();
              setStep('asking');
            }}
          >
            {translate('Clear my chats')}
          </Button>
        </div>
      )}
    </section>
  );
}
