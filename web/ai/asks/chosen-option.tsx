/*
 * Shows the option a person picked and the tickets it covers, so that some can be left out before
 * the change is made. ChosenOption reads the session's state and settles between error, loading
 * and list; Tickets then draws the notices, the count and a row for each ticket. The selection
 * lives in the session as the set of unticked ids, so an empty set means that all are selected,
 * and each click hands a new set to `setUnticked`. An option without steps gets WhatNow below its
 * tickets, which sends the chosen action back to the session.
 */
import type { AskOption, AskTicketList } from '#shared/records/qimo-asks.ts';
import { ASK_LIMITS } from '#shared/vocabulary/qimo-asks.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import text from '#web/foundation/look/text.module.css';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useCategories, usePeople } from '#web/foundation/queries.ts';
import { useStore } from '#web/foundation/store.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';
import { type AskSession, type AskState, tickedTickets } from './ask-session.ts';
import { AskOwnersFinder } from './owners-finder.tsx';
import { alreadyDoneText, optionText, quoteInstruction } from './phrases.ts';
import { AskQuickActions, askStep } from './quick-actions.tsx';
import { AskTicketRow } from './ticket-row.tsx';
import { toggled } from './toggled.ts';

type ChosenOptionProps = { session: AskSession; state: AskState };

/** What the person chose, and the tickets that it means. Nothing has changed yet. */
export function ChosenOption({ session, state }: ChosenOptionProps) {
  const { answer, chosen, result } = state;
  // Read before the early returns, because hooks have to run in the same order on each render.
  // While it is true, an error that needs that consent is held back below; other errors still
  // show.
  const isConsentOpen = useStore(isAskingConsent);
  if (!chosen) return null;
  // `list` and `error` both missing means that the tickets are still being fetched, which is when
  // the loading line shows.
  const { option, list, error } = chosen;
  // For an answer of kind `do`, the whole block goes away once there is a result, unless there is
  // an error to show. For other kinds the option's name stays and just the ticket list goes.
  if (answer?.kind === 'do' && result && !error) return null;
  return (
    <div className={style.status}>
      {answer?.kind !== 'do' && (
        <p className={style.understood}>
          <b dir="auto">{optionText(option)}</b>
        </p>
      )}
      {!(isConsentOpen && needsQimoConsent(error)) && <ErrorNotice error={error} />}
      {!list && !error && <Loading label={translate('Finding the tickets…')} />}
      {list && !result && <Tickets session={session} state={state} option={option} list={list} />}
    </div>
  );
}

type TicketsProps = ChosenOptionProps & { option: AskOption; list: AskTicketList };

function Tickets({ session, state, option, list }: TicketsProps) {
  const { unticked } = state;
  const { steps, match, already } = option;
  const { tickets, loose } = list;
  const ticked = tickedTickets(state);
  // An empty list has two meanings: with `already` above zero the tickets were in the wanted state
  // before, otherwise there is nothing left to change.
  if (tickets.length === 0) {
    return (
      <Notice kind="info">
        {already > 0 ? alreadyDoneText(option) : translate('None of these tickets are left to change.')}
      </Notice>
    );
  }
  return (
    <>
      {loose && (
        <Notice kind="warn">
          {translate(
            'No ticket has all of “{words}”, so these have some of those words. Untick the ones you do not mean.',
            { words: match.words ?? '' },
          )}
        </Notice>
      )}
      <p>{countLine(option, list)}</p>
      <ReplyNote option={option} isOne={ticked.length === 1} />
      {steps.some(({ action }) => action === 'delete') && (
        <Notice kind="warn">
          {translate(
            'Deleted tickets go to Deleted in the inbox. Anyone on the team can restore them there for {days} days; then they are erased for good.',
            { days: DELETED_DAYS },
          )}
        </Notice>
      )}
      <p className={style.counted}>
        <button type="button" className={text.link} onClick={() => session.setUnticked(new Set())}>
          {translate('Select all')}
        </button>
        <button
          type="button"
          className={text.link}
          onClick={() => session.setUnticked(new Set(tickets.map(({ id }) => id)))}
        >
          {translate('Select none')}
        </button>
        <span>
          {translate('{chosen} of {total} selected', { chosen: ticked.length, total: tickets.length })}
        </span>
      </p>
      <ul className={style.tickets} aria-label={translate('Matching tickets')}>
        {tickets.map((ticket) => (
          <AskTicketRow
            key={ticket.id}
            ticket={ticket}
            words={match.words}
            ticked={!unticked.has(ticket.id)}
            onToggle={() => session.setUnticked(toggled(unticked, ticket.id))}
          />
        ))}
      </ul>
      {steps.length === 0 && <WhatNow session={session} ids={ticked.map(({ id }) => id)} />}
    </>
  );
}

/**
 * Used when the option names no steps. Both lists default to empty, so the actions are drawn
 * before people and categories have loaded; guests are left out of the people. The finder's key is
 * the joined ids: going from tickets a and b to a alone changes it from "a,b" to "a", which
 * remounts the finder and drops an answer that was about the earlier selection.
 */
function WhatNow({ session, ids }: { session: AskSession; ids: readonly string[] }) {
  const { data: people = [] } = usePeople();
  const { data: categories = [] } = useCategories();
  return (
    <>
      <AskQuickActions
        disabled={ids.length === 0}
        people={people.filter(({ guest }) => !guest)}
        categories={categories}
        onPick={session.pickQuickAction}
      />
      <AskOwnersFinder
        key={ids.join()}
        ids={ids}
        onGive={({ membershipId, name }) =>
          session.pickQuickAction(askStep('assign', { assigneeId: membershipId, target: name }))
        }
      />
    </>
  );
}

/**
 * Counts the tickets listed, not those ticked, so the sentence stays the same while rows are
 * unticked.
 */
function countLine({ steps }: AskOption, { tickets, more }: AskTicketList): string {
  const n = tickets.length;
  const lines = [
    n === 1 ? translate('This ticket matches.') : translate('These {n} tickets match.', { n }),
    steps.length > 0
      ? translate('Untick any you want to leave alone. Nothing changes until you press the button below.')
      : translate('Choose what to do with them below.'),
  ];
  // The list was cut short. With a reply step the number named is the draft limit; otherwise it is
  // 200, which is written into the sentence itself and has to be changed by hand if that limit
  // changes.
  if (more) {
    lines.push(
      steps.some(({ action }) => action === 'reply')
        ? translate(
            'More match than this: these are the newest {max}. Halvo Qimo writes {max} drafts at a time; ask again afterwards for the rest.',
            { max: ASK_LIMITS.drafts },
          )
        : translate('More match than this: these are the newest 200. Ask again afterwards for the rest.'),
    );
  }
  return lines.join(' ');
}

/**
 * `isOne` comes from the ticked tickets, so unticking all but one switches to the wording for a
 * single draft. None ticked takes the wording for many.
 */
function ReplyNote({ option: { steps }, isOne }: { option: AskOption; isOne: boolean }) {
  const reply = steps.find(({ action }) => action === 'reply');
  if (!reply) return null;
  // Empty or absent words stay falsy here, which picks the sentences without a quoted instruction.
  const words = reply.words && quoteInstruction(reply.words);
  const many = words
    ? translate('Halvo Qimo writes a draft on each ticket, from its own emails, that says: {words}', {
        words,
      })
    : translate('Halvo Qimo writes a draft on each ticket, from its own emails.');
  const one = words
    ? translate('Halvo Qimo writes a draft on the ticket that says: {words}', { words })
    : translate('Halvo Qimo writes a draft on the ticket.');
  return (
    <Notice kind="info">
      {isOne
        ? `${one} ${translate('Nothing is sent: check it there, then send it and choose whether it waits or is done.')}`
        : `${many} ${translate('Nothing is sent: each waits on its ticket, and in Halvo Qimo’s review, for you to check and send.')}`}
    </Notice>
  );
}
