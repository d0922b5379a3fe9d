/** An e-mail that went, and whose answer got lost, looks like one that did not go. Until that is known, somebody could send it once more. */
import { useEffect, useEffectEvent } from 'react';
import { wasRefused } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { untilThere } from '#web/foundation/until-there.ts';
import { translate } from '#web/foundation/words.ts';
import { closeComposer, composing } from './composing.ts';
import { useTellHeld } from './held-emails.tsx';
import { emailAttempt } from './queries.ts';
import { dropForm, type EmailForm, sendingOf, unsentForms } from './unsent-email.ts';

export function useLookForAnswer(): (form: EmailForm) => Promise<void> {
  const toast = useToast();
  const tellHeld = useTellHeld();
  return async (form) => {
    const { name, store } = form;
    const { clientKey, to } = store.get();
    /** Whoever writes on, or sends it again, finds out by that. */
    const isOpen = () => {
      const { held, triedAt, changedAt, ...email } = store.get();
      return email.clientKey === clientKey && held === null && triedAt === changedAt;
    };
    const isSentAgain = () => appQueryCache.isMutating({ mutationKey: sendingOf(name) }) > 0;
    if (clientKey === null || !isOpen()) return;
    const onFailure = (_: number, error: unknown) => !wasRefused(error) && isOpen();
    const answer = await untilThere(() => emailAttempt(clientKey), { onFailure }).catch(() => null);
    if (!(answer?.held || answer?.ticket) || !isOpen() || isSentAgain()) return;
    if (composing.get()?.form.name === name) closeComposer();
    if (answer.held) {
      const { held } = answer;
      store.set((email) => ({ ...email, draft: null, held, changedAt: new Date().toISOString() }));
      tellHeld(form);
    } else {
      dropForm(form);
      toast(translate('Email sent to {email}', { email: to[0] ?? '' }));
    }
  };
}

/** The page may have gone before the answer came. */
export function useLookForAnswers(writer: string): void {
  const look = useLookForAnswer();
  const lookForAll = useEffectEvent((of: string) => {
    for (const form of unsentForms(of)) void look(form);
  });
  useEffect(() => lookForAll(writer), [writer]);
}
