/*
 * Lets a person tick tickets from one review group, carry out the group's action on them in one
 * press and take that back. Ticks and chosen people are kept by ticket id beside the group's
 * items, and what is sent is worked out from both at each render. Applying and undoing run through
 * one helper that marks the list busy, keeps what came of it and has the review read again. The
 * outcome stands above the list and stays when no items are left. For spam, senders can also lead
 * to a proposed sorting rule, which takes the list's place until the person comes back.
 */
import { useMutation } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { Link } from 'react-router';
import type { QimoReview, ReviewGroup, SpamRuleProposal } from '#shared/records/qimo-reviews.ts';
import type { SkippedTicket } from '#shared/records/tickets.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { askTicketCount } from '../asks/phrases.ts';
import type { Undo } from '../asks/run-steps.ts';
import { applyPicks, type Pick, type PickKeys, putPicksBack } from './apply-picks.ts';
import { focusRow } from './focus-row.ts';
import { ReviewItemRow } from './pick-row.tsx';
import { hasOwners, type PickKind, pickListWords } from './pick-words.ts';
import { dismissReview, reviewChanged } from './queries.ts';
import style from './review.module.css';
import { SpamRuleProposalPanel } from './spam-rule-proposal.tsx';

/**
 * The result of one press, as the notice tells it. When undo is null there is no Undo button, and
 * at serves as the notice's key, so that each new result mounts a new notice.
 */
type Outcome = { said: string; skipped: SkippedTicket[]; undo: Undo | null; at: number };

/**
 * Coming back from a proposal finds its button by this id, so the sender must be unique among the
 * group's rules.
 */
const ruleId = ({ sender }: SpamRuleProposal) => `rule-${sender}`;

type ReviewPickListProps = { kind: PickKind; group: ReviewGroup; review: QimoReview };

/** Tickets to tick, and one press for all of them. What it did can be taken back for as long as the list is open. */
export function ReviewPickList({ kind, group, review }: ReviewPickListProps) {
  const { items, rules } = group;
  const words = pickListWords[kind];
  // The first ticks depend on this. Uncertain items start unticked in each kind, and in the kinds
  // with owners so do those for which no owner is suggested.
  const isAboutOwners = hasOwners(kind);
  // What comes while the list is open is for the person to tick.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(
    () =>
      new Set(
        items
          .filter(({ uncertain, owner }) => !uncertain && (owner || !isAboutOwners))
          .map(({ ticket }) => ticket.id),
      ),
  );
  // Maps a ticket id to the membership id of who gets it. Only suggested owners are entered at the
  // start. A ticket without an entry has nobody chosen, which is why clearing a choice deletes the
  // entry and does not store an empty string.
  const [people, setPeople] = useState<ReadonlyMap<string, string>>(
    () =>
      new Map(items.flatMap(({ ticket, owner }) => (owner ? [[ticket.id, owner.person.membershipId]] : []))),
  );
  const [openId, setOpenId] = useState<string | null>(null);
  const [proposal, setProposal] = useState<SpamRuleProposal | null>(null);
  const [isBusy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  // One map for the whole life of the list, handed to both applying and putting back. A ref keeps
  // the same map over renders, so a second try after a failure gets the keys of the first.
  const keys = useRef<PickKeys>(new Map());
  const toast = useToast();
  const tellFailure = useFailureToast();

  // What a press would act on: listed, ticked and, in the kinds with owners, given to somebody.
  // Elsewhere person is null, which passes the check, whereas undefined means that nobody is
  // chosen yet. With five tickets ticked and two of them without a person there are three picks,
  // and the tools say 3 of 5 selected. Ids still ticked for tickets that have left the list fall
  // out here, since the walk goes over items.
  const picks: Pick[] = items.flatMap((item) => {
    const person = isAboutOwners ? people.get(item.ticket.id) : null;
    return ticked.has(item.ticket.id) && person !== undefined ? { item, person } : [];
  });
  const tick = (id: string, isTicked: boolean) =>
    setTicked((before) => new Set(isTicked ? [...before, id] : [...before].filter((other) => other !== id)));

  // One mutation serves all rows. Its variables hold the ticket id last sent, and by that the one
  // row that shows as busy is found.
  const dismissing = useMutation({
    mutationFn: (ticketId: string) => dismissReview({ ticketId, kind: words.dismissed }),
    onSuccess: (_, ticketId) => {
      // The row is still listed until the review has been read again. Without its tick gone, a
      // quick press of the main button would include a ticket the person has just said no to.
      tick(ticketId, false);
      toast(
        kind === 'spam'
          ? translate('Marked as legitimate. Halvo Qimo will not suggest spam for it again.')
          : translate('Halvo Qimo will not suggest this for it again.'),
      );
      reviewChanged();
    },
  });

  // The frame around applying and putting back. If change throws, the failure is told and the
  // earlier outcome stays, together with its Undo. In both cases the list is freed and the review
  // read again, because part of the work may have reached the server.
  async function work(change: () => Promise<Outcome | null>) {
    setBusy(true);
    try {
      setOutcome(await change());
    } catch (error) {
      tellFailure(error);
    }
    setBusy(false);
    reviewChanged();
  }
  const apply = () =>
    work(async () => {
      // A failure can come back beside a result instead of being thrown. With an undo there is
      // something to show, so the toast and the notice both appear. Without one the earlier
      // outcome is returned unchanged, and as its key is the same, the notice does not mount again
      // or take the focus.
      const { changed, skipped, undo, error } = await applyPicks(kind, picks, keys.current);
      if (error) tellFailure(error);
      // Nothing is known to have happened, and what happened before can still be taken back.
      if (error && !undo) return outcome;
      return { said: words.outcome(changed), skipped, undo, at: Date.now() };
    });
  // An undo works once: the new outcome has none, so its notice offers no further Undo. If putting
  // back throws, the old notice stays and can be pressed again.
  const putBack = (undo: Undo) =>
    work(async () => {
      const { back, skipped } = await putPicksBack(undo, keys.current);
      const said = translate('{what} put back', { what: askTicketCount(back) });
      return { said, skipped, undo: null, at: Date.now() };
    });

  // This return must stay below all hooks, since their order may not change between renders. Only
  // the output is swapped, so ticks, chosen people and the outcome are still there when the person
  // comes back.
  if (proposal) {
    const back = () => {
      setProposal(null);
      focusRow(ruleId(proposal));
    };
    return <SpamRuleProposalPanel proposal={proposal} onBack={back} />;
  }
  const nothing =
    kind === 'owners_unclear'
      ? translate('Choose someone for a ticket to assign it')
      : translate('Nothing selected');
  return (
    <>
      {outcome && <OutcomeNotice key={outcome.at} outcome={outcome} isBusy={isBusy} onUndo={putBack} />}
      {items.length === 0 ? (
        <p className={style.over}>{translate('All done here.')}</p>
      ) : (
        <>
          <div className={style.tools}>
            <button
              type="button"
              className={text.link}
              onClick={() => setTicked(new Set(items.map(({ ticket }) => ticket.id)))}
            >
              {translate('Select all')}
            </button>
            <button type="button" className={text.link} onClick={() => setTicked(new Set())}>
              {translate('Select none')}
            </button>
            <span>
              {translate('{chosen} of {total} selected', { chosen: picks.length, total: items.length })}
            </span>
          </div>
          <ul aria-label={translate('Tickets')} className={classes(panel.rows, style.wide)}>
            {items.map((item) => {
              const { id } = item.ticket;
              return (
                <ReviewItemRow
                  key={id}
                  item={item}
                  kind={kind}
                  people={review.people}
                  isTicked={ticked.has(id)}
                  onTick={(isTicked) => tick(id, isTicked)}
                  isOpen={openId === id}
                  onToggle={() => setOpenId(openId === id ? null : id)}
                  person={people.get(id) ?? ''}
                  onChoose={(person) => {
                    // A copy is changed and not the map in state, because React compares by
                    // identity and would skip the render for the same map.
                    setPeople((before) => {
                      const after = new Map(before);
                      if (person) after.set(id, person);
                      else after.delete(id);
                      return after;
                    });
                    // Choosing somebody also ticks the ticket. Clearing the choice leaves the
                    // tick, but without a person the ticket is no longer among the picks.
                    if (person) tick(id, true);
                  }}
                  isDismissing={dismissing.isPending && dismissing.variables === id}
                  onDismiss={() => dismissing.mutate(id)}
                />
              );
            })}
          </ul>
          <ErrorNotice error={dismissing.error} />
          {kind === 'spam' && review.canMakeRules && rules.length > 0 && (
            <section aria-labelledby="spam-rules" className={style.rules}>
              <h3 id="spam-rules">{translate('Stop this mail next time')}</h3>
              {rules.map((rule) => (
                <p key={rule.sender}>
                  <span>
                    {translate('Mail from')} <b>{rule.sender}</b>{' '}
                    {rule.exists && translate('already goes to spam by a sorting rule.')}
                  </span>
                  {!rule.exists && (
                    <Button id={ruleId(rule)} size="sm" variant="secondary" onClick={() => setProposal(rule)}>
                      {translate('Propose a rule')}
                    </Button>
                  )}
                </p>
              ))}
            </section>
          )}
          {words.note() && <p className={classes(text.muted, text.small)}>{words.note()}</p>}
          <footer className={style.bar}>
            <span role="status">
              {picks.length > 0
                ? translate('{what} selected', { what: askTicketCount(picks.length) })
                : nothing}
            </span>
            <Button busy={isBusy} disabled={picks.length === 0} onClick={() => void apply()}>
              {words.button(picks.length)}
            </Button>
          </footer>
        </>
      )}
    </>
  );
}

type OutcomeNoticeProps = { outcome: Outcome; isBusy: boolean; onUndo: (undo: Undo) => Promise<void> };

/**
 * Tells what a press did, with Undo while there is one, and lists the tickets that were skipped
 * with the reason for each. A skipped ticket whose number is not above zero is named only as a
 * ticket and gets no link.
 */
function OutcomeNotice({ outcome: { said, skipped, undo }, isBusy, onUndo }: OutcomeNoticeProps) {
  const place = useRef<HTMLDivElement>(null);
  // The button that was pressed may be gone. A second press of Enter must not be Undo.
  useEffect(() => {
    // The effect runs once per mount, and the key given by the list makes each outcome a new
    // mount. The div takes focus through its tabIndex of -1 without joining the tab order.
    // Focusing does not scroll, so that the next line alone moves the page, and only as far as
    // needed.
    place.current?.focus({ preventScroll: true });
    place.current?.scrollIntoView?.({ block: 'nearest' });
  }, []);
  return (
    <div ref={place} tabIndex={-1} className={style.outcome}>
      <Notice kind={skipped.length > 0 && !undo ? 'warn' : 'ok'}>
        <div className={style.said}>
          <span>{`${said}.`}</span>
          {undo && (
            <Button size="sm" variant="secondary" busy={isBusy} onClick={() => void onUndo(undo)}>
              {translate('Undo')}
            </Button>
          )}
        </div>
        {skipped.length > 0 && (
          <>
            <p>
              {translate('{what} left as {pronoun}', {
                what: askTicketCount(skipped.length),
                pronoun: skipped.length === 1 ? translate('it was') : translate('they were'),
              })}
            </p>
            <ul>
              {skipped.map(({ id, number, reason }) => (
                <li key={id}>
                  {number > 0 ? (
                    <Link to={`/app/tickets/${id}`} className={text.link}>
                      #{number}
                    </Link>
                  ) : (
                    translate('A ticket')
                  )}
                  {`: ${translateSaid(reason)}`}
                </li>
              ))}
            </ul>
          </>
        )}
      </Notice>
    </div>
  );
}
