/*
 * Shows a proposed spam rule before it is saved: the rule as a sentence, the recent mail that it
 * would have caught, and a warning when some of that mail is not spam today. Nothing is stored
 * until the save button runs the mutation, which sends the proposed conditions with spam as the
 * status to set. Success leads back through onBack; a failure leaves the panel open with its error
 * above the buttons, so that the save can be tried again.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { Link } from 'react-router';
import type { SpamRuleProposal } from '#shared/records/qimo-reviews.ts';
import { RULE_FIELD_LABELS, RULE_LIMITS } from '#shared/vocabulary/sorting-rules.ts';
import { StatusBadge } from '#web/foundation/badges.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveRule } from '../asks/queries.ts';
import { reviewChanged } from './queries.ts';
import style from './review.module.css';
import { emailCountText } from './review-rows.ts';

type SpamRuleProposalPanelProps = { proposal: SpamRuleProposal; onBack: () => void };

/** A rule against a sender, with what it would have caught. */
export function SpamRuleProposalPanel({ proposal, onBack }: SpamRuleProposalPanelProps) {
  const { sender, conditions, matches, more } = proposal;
  const toast = useToast();
  const heading = useRef<HTMLHeadingElement>(null);
  // The proposal opens in answer to a click, so the focus goes to its heading for keyboards and
  // screen readers to carry on from there.
  useEffect(() => heading.current?.focus(), []);
  const saving = useMutation({
    // The conditions go out exactly as proposed, since the matches below were given for them. The
    // name is cut to the limit after the prefix is added, so a long sender loses its end and "Spam
    // from" stays whole.
    mutationFn: () =>
      saveRule({
        rule: {
          // As people find it among the other rules, whatever their language.
          name: `Spam from ${sender}`.slice(0, RULE_LIMITS.name),
          conditions,
          actions: { status: 'spam' },
        },
      }),
    // Runs only once the server has accepted the rule. reviewChanged comes before onBack, so the
    // review is told of the change before the messages are shown again.
    onSuccess: () => {
      toast(
        translate(
          'Rule saved. New mail from this sender goes to Spam. You can pause or change it under Sorting.',
        ),
      );
      reviewChanged();
      onBack();
    },
  });
  // The sentence puts the first condition into words; with an empty list it is left out and the
  // rest of the panel still shows.
  const [condition] = conditions;
  // Matches that are not marked as spam today, which is mail that the rule might catch wrongly. Of
  // 12 matches with 9 in spam, kept is 3 and the warning reads "3 of them are"; at 0 there is no
  // warning.
  const kept = matches.filter(({ spam }) => !spam).length;
  // Counts the matches that came with the proposal. When more is set, the heading adds that only
  // the newest are shown.
  const caught = translate('It would have caught {what} in the last 90 days', {
    what: emailCountText(matches.length),
  });
  return (
    <div className={style.proposal}>
      <button type="button" className={text.link} onClick={onBack}>
        {translate('Back to the messages')}
      </button>
      <h3 ref={heading} tabIndex={-1}>
        {translate('The rule')}
      </h3>
      {condition && (
        <p>
          {translate('When|if')} <b>{translate(RULE_FIELD_LABELS[condition.field])}</b>{' '}
          {condition.op === 'ends_with' ? translate('ends with') : translate('is')}{' '}
          <code>{condition.value}</code>
          {translate(', mark the new ticket')} <b>{translate('Spam')}</b>.
        </p>
      )}
      <p className={text.muted}>
        {translate('It applies to new mail only. Nothing already in the inbox changes.')}
      </p>
      <h3>
        {caught}
        {more && ` ${translate('(the newest 50 shown)')}`}
      </h3>
      {kept > 0 && (
        <Notice kind="warn">
          {kept === 1 ? translate('1 of them is') : translate('{n} of them are', { n: kept })}{' '}
          {translate(
            'not marked as spam today. If any is legitimate, do not save this rule; answer it in the list instead.',
          )}
        </Notice>
      )}
      <ul className={classes(panel.rows, style.wide)}>
        {matches.map(({ ticket: { id, number, subject, customer, status } }) => (
          <li key={id} className={style.match}>
            <Link to={`/app/tickets/${id}`} className={text.link}>
              #{number} <bdi>{subject}</bdi>
            </Link>
            <small>
              {customer?.email}
              {' · '}
              <StatusBadge status={status} automatic={false} internal={false} quiet />
            </small>
          </li>
        ))}
      </ul>
      <ErrorNotice error={saving.error} />
      <footer className={style.bar}>
        <Button variant="ghost" onClick={onBack}>
          {translate('Cancel')}
        </Button>
        <Button busy={saving.isPending} onClick={() => saving.mutate()}>
          {translate('Save rule')}
        </Button>
      </footer>
    </div>
  );
}
