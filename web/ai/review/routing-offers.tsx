/*
 * Lists the habits offered as sorting rules, each with three possible answers. A click sends the
 * offer's id and the answer through one mutation that all rows share, and the state that comes
 * back chooses the toast. The offers come in as a prop and no copy is kept here, so an answered
 * offer goes away when the caller passes a list without it.
 */
import { useMutation } from '@tanstack/react-query';
import type { HabitOffer } from '#shared/records/qimo-asks.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { type Word, wordKey } from '#shared/words.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { answerHabit } from '../asks/queries.ts';
import style from './review.module.css';

/**
 * The order here is the order of the buttons.
 */
const ANSWERS: readonly [OfferAnswer, Word][] = [
  ['yes', wordKey('Make the rule')],
  ['not_now', wordKey('Not now')],
  ['never', wordKey('Don’t ask again')],
];
/**
 * Keyed by the state that the server returns, not by the answer sent: "yes" comes back as
 * "accepted".
 */
const ANSWERED = {
  accepted: wordKey('Rule made. It routes mail that comes from now on; you can change it under Sorting.'),
  not_now: wordKey('Okay, Halvo Qimo will ask again in a month if it still sees this.'),
  never: wordKey('Okay, Halvo Qimo will not ask about this again.'),
};

/** Habits of the team that could be sorting rules. */
export function RoutingOffersPanel({ offers }: { offers: readonly HabitOffer[] }) {
  const toast = useToast();
  const answering = useMutation({
    mutationFn: ({ id, answer }: { id: string; answer: OfferAnswer }) => answerHabit(id, answer),
    onSuccess: ({ state }) => toast(translate(ANSWERED[state])),
  });
  // variables belongs to the latest call. Comparing both id and answer with it shows the one
  // pressed button as busy, not its neighbours or the same answer on another offer.
  const { isPending, variables, error, mutate } = answering;
  // Has to stay below the hooks, because offers can run out while the panel is open and React
  // needs the same hooks on every render.
  if (offers.length === 0) return <p className={style.over}>{translate('All done here.')}</p>;
  return (
    <>
      <p className={text.muted}>
        {translate(
          'These change how mail is handled from now on. Halvo Qimo counted what your team did, never what anyone wrote.',
        )}
      </p>
      <ErrorNotice error={error} />
      <ul className={style.entries}>
        {offers.map(({ id, text: offered }) => (
          <li key={id}>
            <p dir="auto">{translateSaid(offered)}</p>
            <div className={style.buttons}>
              {ANSWERS.map(([answer, label]) => (
                <Button
                  key={answer}
                  size="sm"
                  variant={answer === 'yes' ? 'secondary' : 'ghost'}
                  busy={isPending && variables.id === id && variables.answer === answer}
                  onClick={() => mutate({ id, answer })}
                >
                  {translate(label)}
                </Button>
              ))}
            </div>
          </li>
        ))}
      </ul>
    </>
  );
}
