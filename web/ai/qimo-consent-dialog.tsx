import { type Mutation, type Query, useMutation } from '@tanstack/react-query';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { answerConsentWith, isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { changeQimoConsent, qimoStatusQuery } from '#web/foundation/queries.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './qimo-consent.module.css';

/** What was refused. `runAgain` is missing where whoever asked goes on by themselves. */
type Refused = { runAgain?: (() => void) | undefined };

/**
 * Asks a person once whether Halvo Qimo may work for them, and then does what was refused. It hears of every query and every
 * action that failed for that; of several, the first counts.
 */
export function QimoConsentDialog() {
  const [refused, setRefused] = useState<Refused | null>(null);
  const allowing = useMutation({
    mutationFn: () => changeQimoConsent(true),
    onSuccess: async (status) => {
      await showAnswer(qimoStatusQuery, status);
      setRefused(null);
      refused?.runAgain?.();
    },
  });
  const hasSaidNo = useRef(false);

  useEffect(() => {
    const open = (runAgain?: () => void) => setRefused((first) => first ?? { runAgain });
    const stopAnswering = answerConsentWith(open);
    const hearQuery = ({ queryKey, state }: Query) => {
      if (hasSaidNo.current || !needsQimoConsent(state.error)) return;
      open(() => void appQueryCache.resetQueries({ queryKey, exact: true }));
    };
    const runAgain = new WeakSet<Mutation>();
    const hearMutation = (mutation: Mutation) => {
      // When it fails again, whoever asked for it tells why.
      if (runAgain.has(mutation) || !needsQimoConsent(mutation.state.error)) return;
      open(() => {
        runAgain.add(mutation);
        // Its own handling takes the failure.
        void mutation.execute(mutation.state.variables).catch(() => {});
      });
    };
    const [queries, mutations] = [appQueryCache.getQueryCache(), appQueryCache.getMutationCache()];
    const stopQueries = queries.subscribe((event) => {
      if (event.type === 'updated' && event.action.type === 'error') hearQuery(event.query);
    });
    const stopMutations = mutations.subscribe((event) => {
      if (event.type === 'updated' && event.action.type === 'error') hearMutation(event.mutation);
    });
    // This dialog comes once the first screen stands, and somebody may have pressed something there by then.
    mutations.getAll().forEach(hearMutation);
    queries.getAll().forEach(hearQuery);
    return () => {
      stopMutations();
      stopQueries();
      stopAnswering();
    };
  }, []);

  const isAsking = refused !== null;
  useLayoutEffect(() => {
    isAskingConsent.set(isAsking);
    return () => isAskingConsent.set(false);
  }, [isAsking]);

  return (
    <ConfirmDialog
      open={isAsking}
      title={translate('Allow Halvo Qimo to work for you?')}
      text={
        <div className={style.text}>
          <QimoConsentText />
          <ErrorNotice error={allowing.error} />
        </div>
      }
      confirmLabel={translate('Allow')}
      busy={allowing.isPending}
      onConfirm={() => allowing.mutate()}
      onCancel={() => {
        hasSaidNo.current = true;
        setRefused(null);
        allowing.reset();
      }}
    />
  );
}

/** What a person allows. */
export const QimoConsentText = () => (
  <>
    <p>
      {translate(
        'Halvo Qimo uses third-party AI providers. When you use Halvo Qimo, what it needs to help you is sent to them: what you type or say to it, your name, and the emails, tickets and messages it works on for you.',
      )}
    </p>
    <p>
      {translate(
        'Halvo Qimo also learns from how you write and handle your work in this vavado, such as your usual replies and how you sort tickets, so it can help you better over time. What it learns is kept in Halvo’s own systems for your vavado.',
      )}
    </p>
    <p>
      {translate(
        'Nothing is sent for you until you allow it. You can take it back any time in Halvo Qimo settings.',
      )}
    </p>
  </>
);
