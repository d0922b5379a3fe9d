/*
 * Brings somebody from a link or code to the slides: it asks what the presentation is, takes a
 * name, joins, and then gives the screen to `FollowScreen`. `Presentation` keeps the step on show
 * in `now`, and each answer from `askWhatItIs` or `enter` that is a step replaces it whole. A
 * handover can bring a name and a place in the room. `useAutomaticJoin` then joins without the
 * form, through the same `join` that the form uses. Once they follow, the handover is rewritten so
 * that the next load can join by itself.
 */
import { type ReactNode, type SubmitEvent, useEffect, useRef, useState } from 'react';
import { Link, useLocation, useNavigate, useParams } from 'react-router';
import type { PresentationInfo, PresentationJoin } from '#shared/records/presentations.ts';
import { presentationPaths } from '#shared/vocabulary/presentations.ts';
import { isHosted } from '#web/foundation/host.ts';
import joinForm from '#web/foundation/look/join-form.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { backLabel, type Handover } from '../handover.ts';
import { askWhatItIs, enter, fetchRenderer, type GuestStep, MOST_NAME } from './entering.ts';

/**
 * Loaded apart from this page, so that the name form need not wait for it. `Presentation` starts
 * the load when it mounts.
 */
const FollowScreen = onDemand(async () => (await import('../following/follow-screen.tsx')).FollowScreen);

/** Anybody follows a presentation with its link or code and a name. */
export function GuestPage() {
  useLanguage();
  const { key = '' } = useParams();
  const navigate = useNavigate();
  // Null for whoever opens the link itself. Otherwise it is the state of the history entry, which
  // outlasts a reload.
  const handover = useLocation().state as Handover | null;
  // Replaces the entry instead of adding one, so the browser's back button does not stop at this
  // same page with an older handover.
  const keep = (state: Handover) => void navigate('.', { replace: true, state });
  // React's `key` makes another link start from nothing: no step, count of tries or half-typed
  // name is carried over.
  return <Presentation key={key} linkKey={key} handover={handover} onHandover={keep} />;
}

const LOADING: GuestStep = { step: 'loading' };

type PresentationProps = {
  linkKey: string;
  handover: Handover | null;
  /** What is to be there for the next try, in place of what they brought along. */
  onHandover: (next: Handover) => void;
};

export function Presentation({ linkKey, handover, onHandover }: PresentationProps) {
  const [now, setNow] = useState<GuestStep>(LOADING);
  // It has two uses: a new number makes the effect below ask again, and it allows
  // `useAutomaticJoin` one more join.
  const [tries, setTries] = useState(0);
  // The desktop app has neither an address bar nor a button that leads back.
  const back = handover?.back ?? (isHosted() ? '/app' : undefined);

  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    const load = async () => {
      const next = await askWhatItIs(linkKey, signal);
      // An aborted request comes back as an `error` step and not as a throw. Without this check,
      // the answer to an old try could replace the card of the new one.
      if (!signal.aborted) setNow(next);
    };
    void load();
    return () => leaving.abort();
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each press on "Try again" counts
  }, [linkKey, tries]);
  // What follows comes while they type.
  useEffect(() => {
    void fetchRenderer();
    // Unlike `fetchRenderer`, which catches its own failures, this promise has to be caught here.
    // Nothing on the page depends on its outcome yet.
    FollowScreen.preload().catch(() => {});
  }, []);

  // Takes the end card away at once, and the new count starts the effect. If a join met too many
  // tries, the same press leads to a second automatic join for whoever has a name in the handover.
  const tryAgain = () => {
    setNow(LOADING);
    setTries(tries + 1);
  };
  // The handover is written only on success. It holds the name and, if there was one, the way
  // back, but no place in the room, so the next load asks the server for a new one.
  const { joining, join } = useJoining(linkKey, (next, name) => {
    setNow(next);
    // Whoever loads the page anew, or whose phone dropped it, comes in again under their name.
    if (next.step === 'follow') onHandover({ name, ...(handover?.back && { back: handover.back }) });
  });
  // Null holds the automatic join back until the presentation is known to exist. The first attempt
  // is 0, so it must be compared with null and not tested for truth.
  useAutomaticJoin(now.step === 'name' ? tries : null, { handover, onHandover }, join);

  switch (now.step) {
    case 'loading':
      return (
        <AuthCard title={translate('Join a presentation')}>
          <Loading label={translate('Loading the presentation…')} />
          <WayBack to={back} />
        </AuthCard>
      );
    case 'name':
      return (
        <NameStep info={now.info} handover={handover} joining={joining} onJoin={join}>
          <WayBack to={back} />
        </NameStep>
      );
    case 'follow':
      // `FollowScreen` decides between `ended` and `left`. A 404 while asking, joining or fetching
      // the slides leads to the same card as `ended`.
      return <FollowScreen slides={now.slides} back={back} onOver={(how) => setNow({ step: 'over', how })} />;
    case 'over':
      return (
        <EndCard
          title={
            now.how === 'left'
              ? translate('You left the presentation.')
              : translate('This presentation has ended.')
          }
          text={translate('Ask the presenter for a new link or code.')}
        >
          {back === undefined ? (
            <Link to={presentationPaths.join} className={buttonLook({ variant: 'secondary', size: 'lg' })}>
              {translate('Enter a code')}
            </Link>
          ) : (
            <Link to={back} className={buttonLook({ size: 'lg' })}>
              {backLabel(back)}
            </Link>
          )}
        </EndCard>
      );
    case 'tries':
      return (
        <EndCard title={translate('Too many tries')} text={translate('Please wait a minute and try again.')}>
          <TryAgain onClick={tryAgain} />
          <WayBack to={back} />
        </EndCard>
      );
    case 'error':
      return (
        <EndCard
          title={translate('This presentation could not be opened.')}
          text={translate('Check your connection and try again.')}
        >
          <TryAgain onClick={tryAgain} />
          <WayBack to={back} />
        </EndCard>
      );
    // A step added to `GuestStep` without a case here fails the type check.
    default:
      return now satisfies never;
  }
}

type Joining = {
  isRunning: boolean;
  problem: string | null;
  /** How much of the slides is there, from 0 to 1. */
  part: number;
};
const AT_REST: Joining = { isRunning: false, problem: null, part: 0 };
type Join = (name: string, ready?: PresentationJoin) => void;

/** One at a time. What comes after they have left the page is let go. */
function useJoining(linkKey: string, onStep: (next: GuestStep, name: string) => void) {
  const [joining, setJoining] = useState<Joining>(AT_REST);
  // A ref and not state: two calls before the next render would both still read the old state, and
  // join twice.
  const isRunning = useRef(false);
  const isHere = useRef(true);
  useEffect(() => {
    // Set here too, because React's strict mode runs the cleanup and then the effect again in
    // development. The initial value alone would leave it false.
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  const come = async (name: string, ready?: PresentationJoin) => {
    if (isRunning.current || name === '') return;
    isRunning.current = true;
    setJoining({ ...AT_REST, isRunning: true });
    // `enter` turns failures into a `problem`, so the flag is reset after those too. Progress from
    // 0.500 to 0.505 returns the same object and renders nothing, while 0.512 gets through.
    const answer = await enter(linkKey, name, ready, (part) => {
      // A step that one sees, and not each packet.
      setJoining((now) => (part - now.part < 0.01 ? now : { ...now, part }));
    });
    isRunning.current = false;
    if (!isHere.current) {
      // No screen will take over this document, so it is let go here.
      if ('step' in answer && answer.step === 'follow') answer.slides.doc.destroy();
      return;
    }
    // A problem leaves the step as it is, and the name form shows it. A step clears the progress
    // first and then moves the page on.
    setJoining({ ...AT_REST, problem: 'problem' in answer ? answer.problem : null });
    if ('step' in answer) onStep(answer, name);
  };
  const join: Join = (name, ready) => void come(name, ready);
  return { joining, join };
}

/** Members come with their name, and with a place in the room that counts once. Each of the person's tries joins once. */
function useAutomaticJoin(
  attempt: number | null,
  { handover, onHandover }: Pick<PresentationProps, 'handover' | 'onHandover'>,
  join: Join,
): void {
  const tried = useRef<number>(null);
  // Runs after every render, and `tried` is what limits it. It is set before joining, since
  // otherwise the render that shows a problem would start the next join, and so on without end.
  useEffect(() => {
    if (attempt === null || !handover?.name || tried.current === attempt) return;
    tried.current = attempt;
    // The place is used for this join and then dropped from the handover, so a later attempt goes
    // through the server with the name alone.
    const { join: ready, ...rest } = handover;
    join(handover.name, ready);
    if (ready) onHandover(rest);
  });
}

type NameStepProps = {
  info: PresentationInfo;
  handover: Handover | null;
  joining: Joining;
  onJoin: Join;
  children: ReactNode;
};

function NameStep({
  info,
  handover,
  joining: { isRunning, problem, part },
  onJoin,
  children,
}: NameStepProps) {
  // The handover only gives the first value. The text is kept here and not in the form, so it is
  // still there when the form gives way to the loading line and comes back with a problem.
  const [name, setName] = useState(handover?.name ?? '');
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    onJoin(name.trim());
  };
  return (
    <AuthCard title={translate('Join a presentation')}>
      {handover?.name && !problem ? (
        <Loading label={translate('Joining {title}, presented by {presenter}…', info)} />
      ) : (
        <>
          <p>{translate('{title}, presented by {presenter}', info)}</p>
          <form noValidate className={joinForm.form} onSubmit={submit}>
            <TextField
              label={translate('Your name')}
              placeholder={translate('Your name')}
              maxLength={MOST_NAME}
              autoComplete="name"
              autoFocus
              value={name}
              error={problem && <span role="alert">{problem}</span>}
              onChange={({ target }) => setName(target.value)}
            />
            <Button type="submit" size="lg" block busy={isRunning} disabled={name.trim() === ''}>
              {translate('Join')}
            </Button>
          </form>
        </>
      )}
      {isRunning && part > 0 && <SlidesOnTheirWay part={part} />}
      {children}
    </AuthCard>
  );
}

/** Large files take a while on a phone's line. */
function SlidesOnTheirWay({ part }: { part: number }) {
  // Rounded down, so 0.996 reads 99% and 100% means that the whole file is there.
  const what = translate('Loading the slides');
  return (
    <p className={joinForm.coming}>
      <progress aria-label={what} value={part} />
      {translate('{what}… {percent}%', { what, percent: Math.floor(100 * part) })}
    </p>
  );
}

/** Whoever came from the app is never stuck here. */
function WayBack({ to }: { to: string | undefined }) {
  // Undefined in a browser that came without a way back.
  if (to === undefined) return null;
  return (
    <Link to={to} className={buttonLook({ variant: 'ghost' })}>
      {backLabel(to)}
    </Link>
  );
}

type EndCardProps = { title: string; text: string; children: ReactNode };

/**
 * The focus moves on mount only. That is enough, since `tryAgain` puts the loading card between
 * one end card and the next.
 */
function EndCard({ title, text, children }: EndCardProps) {
  // It comes in the place of what had the focus.
  useEffect(() => document.querySelector('h1')?.focus(), []);
  return (
    <AuthCard title={title}>
      <p>{text}</p>
      {children}
    </AuthCard>
  );
}

const TryAgain = ({ onClick }: { onClick: () => void }) => (
  <Button variant="secondary" size="lg" onClick={onClick}>
    {translate('Try again')}
  </Button>
);
