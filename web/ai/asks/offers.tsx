/** After a change: what could happen by itself from now on. */
import { useMutation, useQueries } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { AskOption, HabitOffer, RuleOffer } from '#shared/records/qimo-asks.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { type Word, wordKey } from '#shared/words.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import style from './ask.module.css';
import { askTicketCount } from './phrases.ts';
import { answerHabit, ruleOfferQuery, saveRule } from './queries.ts';

const RULE_ACTIONS: readonly string[] = ['done', 'spam', 'assign', 'category', 'priority'];
/**
 * The length check is needed because `every` is true for an empty list. One other action is enough
 * to rule an option out: `done` with `priority` passes, `done` with `snooze` doesn't.
 */
const isRuleOfferable = ({ steps }: AskOption) =>
  steps.length > 0 && steps.every(({ action }) => RULE_ACTIONS.includes(action));

/**
 * Asks for one possible rule for each finished option that touched at least two tickets, and draws
 * what comes back.
 */
export function AskRuleOffers({ done }: { done: readonly { option: AskOption; ids: readonly string[] }[] }) {
  // At most the first 200 ids are sent for each option. A query that is still loading or has
  // failed has no data and so adds nothing; the same goes for an answer without a rule or with one
  // that exists already. Offers therefore appear one by one as their answers arrive, and a failure
  // here isn't shown.
  const offers = useQueries({
    queries: done
      .filter(({ option, ids }) => ids.length > 1 && isRuleOfferable(option))
      .map(({ option, ids }) => ruleOfferQuery(ids.slice(0, 200), option)),
  }).flatMap(({ data }) => (data?.rule && !data.exists ? data : []));
  if (offers.length === 0) return null;
  // An offer that carries a habit is drawn as a habit card and kept out of `rules`, so the same
  // thing isn't offered twice.
  const habits = offers.flatMap(({ habit }) => habit ?? []);
  const rules = offers.filter(({ habit }) => !habit);
  return (
    <div role="group" aria-label={translate('Do this automatically')} className={style.panel}>
      {habits.map((habit) => (
        <HabitOfferCard key={habit.id} {...habit} />
      ))}
      {rules.length > 0 && <p className={style.title}>{translate('Do this automatically from now on?')}</p>}
      {rules.map((offer) => (
        <RuleOfferCard key={offer.said} offer={offer} />
      ))}
    </div>
  );
}

/**
 * Shows one rule with the tickets it would have matched, folded away until asked for. When `more`
 * is set, `matches` is not the full number, so the text says "more than 50 tickets" in place of
 * its length. People who can't save see who can instead of a button.
 */
function RuleOfferCard({ offer }: { offer: RuleOffer }) {
  const { said, matches, more, canSave } = offer;
  const [isOpen, setOpen] = useState(false);
  // The offer is saved as it was received. After a failure `isSuccess` stays false, so the button
  // remains for another try with the error below it; after success a notice takes its place.
  const saving = useMutation({ mutationFn: () => saveRule(offer) });
  return (
    <div className={style.offer}>
      <p dir="auto">{said}</p>
      <button type="button" className={text.link} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {translate('It would have caught {what} in the last 90 days', {
          what: more ? translate('more than 50 tickets') : askTicketCount(matches.length),
        })}
      </button>
      {isOpen && (
        <ul className={style.list}>
          {matches.map((ticket) => (
            <li key={ticket.id}>
              <a href={`/app/tickets/${ticket.id}`} target="_blank" rel="noreferrer" className={text.link}>
                #{ticket.number}
              </a>{' '}
              <span dir="auto">{ticket.subject}</span>
              <span className={text.muted}> · {customerLabel(ticket)}</span>
            </li>
          ))}
        </ul>
      )}
      {saving.isSuccess && (
        <Notice kind="ok">
          {translate(
            'Saved. New email like this is sorted by itself from now on; change it in Settings, Sorting.',
          )}
        </Notice>
      )}
      {!saving.isSuccess && canSave && (
        <Button variant="secondary" size="sm" busy={saving.isPending} onClick={() => saving.mutate()}>
          {translate('Save rule')}
        </Button>
      )}
      {!saving.isSuccess && !canSave && (
        <p className={text.muted}>
          {translate('An Owner or Administrator can save this as a sorting rule.')}
        </p>
      )}
      <ErrorNotice error={saving.error} />
    </div>
  );
}

/**
 * Pairs the value sent with the words on its button, in the order in which the buttons stand. The
 * words are translated when drawn, not when this module loads.
 */
const ANSWERS: readonly [OfferAnswer, Word][] = [
  ['yes', wordKey('Yes, do that for me')],
  ['not_now', wordKey('Not now')],
  ['never', wordKey('Don’t ask again')],
];
/**
 * Looked up by the state that comes back, not by the answer that was clicked: the button sends
 * `yes`, while the entry here is `accepted`. A further state needs its own entry.
 */
const ANSWERED = {
  accepted: wordKey(
    'Done. New email like this is sorted by itself from now on; the rule is in Settings, Sorting.',
  ),
  not_now: wordKey('Okay, Halvo Qimo will ask again in a month if it still sees this.'),
  never: wordKey('Okay, Halvo Qimo will not ask about this again.'),
};

/**
 * The property `text` is renamed because that name is already the style sheet in this module. Once
 * an answer has been stored, the notice replaces the buttons, so it can't be given twice from the
 * same card.
 */
export function HabitOfferCard({ id, text: offered }: HabitOffer) {
  // `variables` holds the answer last sent. While it is under way all the buttons are disabled,
  // but just the clicked one shows as busy. A failed call leaves `data` empty, so the buttons come
  // back into use.
  const { data, error, isPending, variables, mutate } = useMutation({
    mutationFn: (answer: OfferAnswer) => answerHabit(id, answer),
  });
  return (
    <div role="group" aria-label={translate('Halvo Qimo noticed')} className={style.offer}>
      <h3>
        <Sparkles />
        {translate('Halvo Qimo noticed')}
      </h3>
      <p dir="auto">{translateSaid(offered)}</p>
      {data ? (
        <Notice kind="ok">{translate(ANSWERED[data.state])}</Notice>
      ) : (
        <div className={style.buttons}>
          {ANSWERS.map(([answer, label]) => (
            <Button
              key={answer}
              variant={answer === 'yes' ? 'secondary' : 'ghost'}
              size="sm"
              disabled={isPending}
              busy={isPending && variables === answer}
              onClick={() => mutate(answer)}
            >
              {translate(label)}
            </Button>
          ))}
        </div>
      )}
      <ErrorNotice error={error} />
    </div>
  );
}
