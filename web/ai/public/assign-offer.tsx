/*
 * Shows a panel with an offer and three answers, to people with the varno.manage right only. The
 * offer comes from a query, and whether it may appear is decided once per mount, when the first
 * data is there. A press sends the answer through answerAssignOffer, which hands the server's new
 * state to the same query, and a toast confirms it.
 */
import { useMutation } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './assign-offer.module.css';
import { answerAssignOffer, useAssignOffer } from './queries.ts';

/**
 * One entry per button: what is sent, how it looks, and what the toast says once the server has
 * accepted it.
 */
const ANSWERS: readonly {
  answer: OfferAnswer;
  label: Word;
  look: 'primary' | 'secondary' | 'ghost';
  said: Word;
}[] = [
  {
    answer: 'yes',
    label: wordKey('Yes'),
    look: 'primary',
    said: wordKey('Done. Halvo Qimo gives out new tickets now, and the ones waiting.'),
  },
  {
    answer: 'not_now',
    label: wordKey('Not now'),
    look: 'secondary',
    said: wordKey('Okay, Halvo Qimo will ask again in a month.'),
  },
  {
    answer: 'never',
    label: wordKey('Don’t ask again'),
    look: 'ghost',
    said: wordKey('Okay, Halvo Qimo will not ask again.'),
  },
];

/**
 * Asks those who run the team whether Halvo Qimo should give out what nobody takes. `isLate`: the tickets below are on the
 * screen already. What is not known by then would push them away under somebody's hand, and waits for the next time that the
 * page opens.
 */
export function QimoAssignOffer({ isLate }: { isLate: boolean }) {
  const manages = useCan()('varno.manage');
  // The query stays disabled for people without the right, so they cause no request.
  const { data: offer } = useAssignOffer(manages);
  const toast = useToast();
  const answering = useMutation({
    // Takes the whole entry rather than just its answer: onSuccess needs its text, and the busy
    // button is found by comparing the entry itself.
    mutationFn: ({ answer }: (typeof ANSWERS)[number]) => answerAssignOffer(answer),
    onSuccess: (_, { said }) => toast(translate(said)),
  });
  // Undefined means not decided yet. An offer already in the cache decides at once, whatever
  // isLate says.
  const [isOffered, setOffered] = useState(offer?.show);
  // Runs once, since it leaves a boolean behind. If the data comes with show true while isLate is
  // true, this becomes false and the panel stays away until the next mount.
  if (offer && isOffered === undefined) setOffered(offer.show && !isLate);
  // The current show counts as well, so the panel goes when an answer turns it off.
  if (!manages || !isOffered || !offer?.show) return null;
  const { waiting } = offer;
  return (
    <section className={classes(panel.panel, style.offer)} aria-labelledby="assign-offer">
      <h2 id="assign-offer">
        <Sparkles />
        {translate('Many tickets end up with nobody')}
      </h2>
      <p>
        {translate(
          'Want Halvo Qimo to give each one to the right person? It reads the message: a name, what someone handles, who had tickets like it. When it can’t tell, an Owner or Administrator gets it.',
        )}{' '}
        {waiting === 1 && translate('The one waiting now is given out too.')}
        {waiting > 1 && translate('The {n} waiting now are given out too.', { n: waiting })}
      </p>
      <ErrorNotice error={answering.error} />
      <div>
        {ANSWERS.map((one) => (
          <Button
            key={one.answer}
            variant={one.look}
            size="sm"
            busy={answering.isPending && answering.variables === one}
            disabled={answering.isPending}
            onClick={() => answering.mutate(one)}
          >
            {translate(one.label)}
          </Button>
        ))}
      </div>
    </section>
  );
}
