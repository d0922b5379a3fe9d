/*
 * Runs the dialog in which a person asks about tickets, picks what was meant, applies it and takes
 * it back. One session object, made when the dialog opens, holds the state; the parts below read
 * it through the store and call the session's methods, and the footer has the button that applies.
 * What shows depends on `answer`, `chosen` and `result`: suggestions first, then the answer with
 * its options, then the outcome. Number keys pick from the list that stands first. After the
 * dialog is gone, a toast takes over the Undo.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { AskOption, HabitOffer } from '#shared/records/qimo-asks.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import text from '#web/foundation/look/text.module.css';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { timeZones } from '#web/foundation/time-zones.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import style from './ask.module.css';
import { askFooter } from './ask-footer.tsx';
import { AskForm } from './ask-form.tsx';
import { AskResultView } from './ask-result.tsx';
import {
  type AskPlace,
  type AskState,
  createAskSession,
  pickedTicketsOption,
  putBack,
} from './ask-session.ts';
import { ChosenOption } from './chosen-option.tsx';
import { HabitOfferCard } from './offers.tsx';
import { AskOptionList, MOST_KEYS } from './option-list.tsx';
import { startersQuery, useHabits } from './queries.ts';
import { clearRecentAsks } from './recent-asks.ts';
import { RecentAsks } from './recent-list.tsx';
import { SortGroupList } from './sort-groups.tsx';
import { toggled } from './toggled.ts';

export function AskQimoDialog({ onClose, ...place }: AskPlace & { onClose: () => void }) {
  const membershipId = useMe().me.membership?.id ?? '';
  const zone = timeZones().here || null;
  const { ticket, picked } = place;
  // The initializer of `useState` keeps one session for the life of the dialog. A later change of
  // `place` does not reach it.
  const [session] = useState(() => createAskSession(place, membershipId, zone));
  const state = useStore(session.state);
  const { answer, chosen, result, isAsking, history } = state;
  // Unsent words are kept apart for a ticket, for picked tickets and for the inbox, and for each
  // membership, so text typed about one ticket does not turn up at another.
  const where = ticket?.id ?? (picked.length > 0 ? 'picked' : 'inbox');
  const unsent = unsentStore(`ask.${where}.${membershipId}`, { text: '' });
  const box = useRef<HTMLTextAreaElement>(null);
  // Picked tickets are listed at once, so starters are not fetched then. The next line also leaves
  // out any that `data` still holds from the cache.
  const { data: starters } = useQuery({
    ...startersQuery(ticket?.id ?? null, zone),
    enabled: picked.length === 0,
  });
  const suggestions = picked.length === 0 ? (starters?.options ?? []) : [];
  const isConsentOpen = useStore(isAskingConsent);
  // Habits are offered in the plain inbox, not about one ticket or picked ones.
  const habit = useFirstHabit(picked.length === 0 && !ticket);

  // Tickets picked in the inbox are the first choice, without any words asked. `staysPicked` keeps
  // the talk marked as being about them; a pick without it clears that mark.
  const pickFirst = useEffectEvent(() => {
    if (picked.length > 0) void session.pickAskOption(pickedTicketsOption(picked), { staysPicked: true });
  });
  useEffect(() => pickFirst(), []);

  const pick = (option: AskOption) => void session.pickAskOption(option);
  // An empty list turns the keys off while an answer is awaited or consent is being asked, so a
  // digit cannot change the choice behind it.
  useNumberKeys(isAsking || isConsentOpen ? [] : optionsWithKeys(state, suggestions), pick);

  // The box is emptied when the answer arrives, not when the words are sent, so a failed ask
  // leaves them there to send again.
  const ask = (instruction: string) =>
    void session.ask(instruction, () => {
      // What was typed meanwhile stays.
      unsent.set((written) => (written.text.trim() === instruction.trim() ? { text: '' } : written));
    });
  useUndoLater(session);
  /** While the person is asked, what was refused may go on in a moment. */
  const told = (error: unknown) => (isConsentOpen && needsQimoConsent(error) ? null : error);
  const listed = listedOptions(state);
  // Compared as objects, not by content: this works because the chosen option of a `do` answer is
  // the very object from `options`.
  const others = listed.filter((option) => option !== chosen?.option);
  // True before the first answer and again after `startOver` or `askSomethingElse`, which both set
  // `answer` to null.
  const isStart = !answer && !isAsking;
  return (
    <Drawer
      open
      wide
      onClose={onClose}
      title={
        ticket ? translate('Ask Halvo Qimo about #{n}', { n: ticket.number }) : translate('Ask Halvo Qimo')
      }
      footer={askFooter({ session, state, onCancel: onClose })}
    >
      <AskForm
        box={box}
        unsent={unsent}
        place={place}
        hasAnswer={answer !== null || history.length > 0}
        hasAnswerNow={answer !== null}
        busy={isAsking}
        isChanging={state.isBusy}
        onAsk={ask}
        onStartOver={() => {
          // The session raises its talk number here, so an answer still on its way is dropped when
          // it comes.
          session.startOver();
          unsent.set({ text: '' });
        }}
      />
      {isAsking && <Loading label={translate('Halvo Qimo is reading your inbox…')} />}
      <ErrorNotice error={told(state.askError)} />
      {isStart && !chosen && habit && <HabitOfferCard {...habit} />}
      {isStart && (
        <AskOptionList
          title={translate('Suggestions')}
          options={suggestions}
          current={chosen?.option}
          onPick={pick}
        />
      )}
      {isStart && !chosen && (
        <RecentAsks
          asks={state.recent}
          onAsk={(recent) => {
            // An empty box takes the recent words, so they can be sent again if asking fails; on
            // success the callback in `ask` finds the same text and clears it. Words already in
            // the box are left alone.
            if (unsent.get().text.trim() === '') unsent.set({ text: recent });
            ask(recent);
          }}
          onForget={() => {
            // The session read the stored list once, when it was made, so its own copy has to be
            // emptied as well.
            clearRecentAsks(membershipId);
            session.forgetRecent();
          }}
        />
      )}
      {answer && !isAsking && <Answer state={state} session={session} onPick={pick} />}
      {chosen && <ChosenOption session={session} state={state} />}
      {answer?.kind === 'do' && !result && (
        <AskOptionList title={translate('Not what you meant?')} options={others} onPick={pick} />
      )}
      <ErrorNotice error={told(state.applyError)} />
      {state.draftInWay && (
        <div className={style.panel}>
          <Notice kind="warn">
            {translate('This ticket already has a draft someone wrote or changed.')}
          </Notice>
          <Button
            variant="secondary"
            busy={state.isBusy}
            onClick={() => void session.applyChosenOption(true)}
          >
            {translate('Replace it with Halvo Qimo’s')}
          </Button>
        </div>
      )}
      {result && (
        <AskResultView
          result={result}
          state={state}
          onTicketId={ticket?.id ?? null}
          onUndo={() => void session.undoAskChanges()}
          onTryAgain={() => void (chosen ? session.applyChosenOption() : session.applySortGroups())}
          onAskElse={() => {
            // The buttons of the result go away with it, so the focus moves to the box.
            session.askSomethingElse();
            box.current?.focus();
          }}
          onClose={onClose}
          onLeave={onClose}
        />
      )}
      {result && answer && answer.kind !== 'help' && answer.kind !== 'sort' && (
        <AskOptionList title={translate('More from this answer')} options={others} onPick={pick} />
      )}
      <p className={`${text.small} ${text.muted}`}>
        {translate(
          'Halvo Qimo reads what you type, and the subjects and senders of the tickets you can see, never the emails themselves. It suggests; you decide.',
        )}
      </p>
    </Drawer>
  );
}

type Session = ReturnType<typeof createAskSession>;

type AnswerProps = { state: AskState; session: Session; onPick: (option: AskOption) => void };

function Answer({ state, session, onPick }: AnswerProps) {
  const { answer, history, chosen, groups, unticked, result } = state;
  if (!answer) return null;
  const { kind, say, options, starters, sample, lists = [] } = answer;
  // The session adds the words and their answer to the state in one change, so the last entry
  // belongs to the answer shown.
  const said = history.at(-1)?.said;
  const [first] = options;
  return (
    <div role="status" className={style.status}>
      {said && (
        <p className={`${text.muted} ${style.understood}`}>{translate('You asked: “{said}”', { said })}</p>
      )}
      {sample && (
        <Badge tone="peach">
          {translate('Sample answer: Halvo Qimo is not connected to its engine yet')}
        </Badge>
      )}
      {kind === 'do' && (
        <p className={style.understood}>
          <b>{translate('Halvo Qimo understood:')}</b>{' '}
          <span dir="auto">{translateSaid(say || first?.label || '')}</span>
        </p>
      )}
      {kind !== 'do' && say && (
        <p className={style.understood} dir="auto">
          {translateSaid(say)}
        </p>
      )}
      {(kind === 'choose' || kind === 'answer') && (
        <AskOptionList
          title={kind === 'choose' && !say ? translate('Did you mean…') : undefined}
          options={options}
          current={chosen?.option}
          onPick={onPick}
        />
      )}
      {(kind === 'help' || kind === 'answer') && (
        <AskOptionList
          title={kind === 'answer' ? translate('Suggestions') : undefined}
          options={starters}
          current={chosen?.option}
          onPick={onPick}
        />
      )}
      {kind === 'sort' && !chosen && !result && (
        <>
          <p className={text.soft}>
            {translate(
              'Untick any group, or open one to untick tickets. Nothing changes until you press the button below.',
            )}
          </p>
          <SortGroupList
            options={options}
            lists={lists}
            ticked={groups}
            unticked={unticked}
            onTickGroup={(index) => session.setGroups(toggled(groups, index))}
            onToggleTicket={(id) => session.setUnticked(toggled(unticked, id))}
          />
        </>
      )}
    </div>
  );
}

const listedOptions = ({ answer }: AskState): readonly AskOption[] => {
  // The options of a sorted inbox are groups to tick, not choices to pick, so they get no keys and
  // do not appear among the others.
  if (!answer || answer.kind === 'sort') return [];
  return answer.kind === 'help' ? answer.starters : answer.options;
};

/** Those of one list: what stands on the screen first. */
function optionsWithKeys(state: AskState, suggestions: readonly AskOption[]): readonly AskOption[] {
  const { answer, chosen } = state;
  if (!answer) return suggestions;
  const listed = listedOptions(state);
  // The chosen option is not in the list on the screen, so it is skipped in the count too. With
  // options A, B and C and A chosen, key 1 picks B.
  return answer.kind === 'do' ? listed.filter((option) => option !== chosen?.option) : listed;
}

function useNumberKeys(options: readonly AskOption[], pick: (option: AskOption) => void): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, target } = event;
    // A checkbox does not count as typing, so the keys still work after a ticket was ticked.
    const isTyping =
      target instanceof Element && target.closest('textarea, input:not([type="checkbox"]), select');
    // Key "1" gives index 0. Key "0" gives -1 and a letter gives NaN, and both find no option.
    const option = options[Number(key) - 1];
    if (altKey || ctrlKey || metaKey || isTyping || !option || Number(key) > MOST_KEYS) return;
    event.preventDefault();
    pick(option);
  });
  // The listener is added once. `onKey` is an effect event, so it still sees the options and
  // `pick` of the latest render.
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event);
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, []);
}

/** The one that was there first: once it is answered, its card tells what came of it. */
function useFirstHabit(isAsked: boolean): HabitOffer | undefined {
  // The habits are wanted only where the place allows it and the person has this permission.
  const manages = useCan()('varno.manage');
  const { data } = useHabits(isAsked && manages);
  const [first, setFirst] = useState<HabitOffer>();
  const [offer] = data?.offers ?? [];
  // Set while rendering, which React allows for a component's own state; the check on `first`
  // makes it happen once. Later data without this offer does not take its card away.
  if (!first && offer) setFirst(offer);
  return first;
}

/**
 * Whoever closes the dialog, or goes elsewhere, can still take back what was done, also what is only being done: the toast has
 * the only Undo then.
 */
function useUndoLater({ state }: Session): void {
  const toast = useToast();
  const tellFailure = useFailureToast();
  const offerUndo = () => {
    // Read from the store at the time of the call, because this also runs after the dialog has
    // gone and renders no more.
    const { result } = state.get();
    const undo = result?.undo;
    if (!undo) return;
    // Empty parts are dropped: a sorted inbox with two lines and no `said` gives those two lines
    // with a space between.
    const said = [result.said, ...result.lines].filter(Boolean).join(' ');
    const takeBack = async () => {
      try {
        const back = await putBack(undo);
        // No `said` means that nothing was put back; then the reason of the first skipped ticket
        // is told as an error.
        toast(back.said || translateSaid(back.skipped[0]?.reason ?? ''), back.said ? 'ok' : 'error');
      } catch (error) {
        tellFailure(error);
        // `putBack` leaves the session's result as it was, so the new toast offers the same undo
        // again, with the same key.
        offerUndo();
      }
    };
    // The other words are for a change whose answer was lost: there is something to take back, but
    // nothing known to tell.
    toast(said || translate('Some of it may be done.'), 'ok', {
      label: translate('Undo'),
      onClick: () => void takeBack(),
    });
  };
  // A change may still be running when the dialog closes. Then this waits in the store until
  // `isBusy` is false, and stops listening before it tells anything, so it tells it once.
  const leave = useEffectEvent(() => {
    if (!state.get().isBusy) {
      offerUndo();
      return;
    }
    const stop = state.subscribe(() => {
      if (state.get().isBusy) return;
      stop();
      const { applyError } = state.get();
      // The dialog that would have shown this error is gone.
      if (applyError) tellFailure(applyError);
      offerUndo();
    });
  });
  // The effect does nothing but return its cleanup, so `leave` runs when the dialog goes away.
  useEffect(() => () => leave(), []);
}
