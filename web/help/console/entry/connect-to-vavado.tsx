/*
 * Leads a support visitor to an open visit in two steps: an email address finds organizations, and
 * picking one swaps the search for the code form. The search mutation lives in the outer
 * component, so its results outlast the swap and are there again after going back. An accepted
 * code yields a visit whose scope is stored at once, while onEnter receives it a moment later,
 * after the connecting screen has been seen. A visit that the tab had open before is offered above
 * both steps.
 */
import { useMutation } from '@tanstack/react-query';
import { Check, ChevronRight } from 'lucide-react';
import { type SubmitEvent, useEffect, useEffectEvent, useState } from 'react';
import type { RepVisit, VavadoMatch } from '#shared/records/support-visits.ts';
import { supportPrivacyLine } from '#shared/vocabulary/support-visits.ts';
import { inEnglish } from '#shared/words.ts';
import { dayWithYear } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate, withDots } from '#web/foundation/words.ts';
import { peopleCountText } from '../people-count.ts';
import { findOrganizations, openVisit } from '../queries.ts';
import { storedSupportVisit, type VisitScope } from '../visit-scope.ts';
import { CODE_DIGITS, CodeBoxes } from './code-boxes.tsx';
import { ConnectingScreen } from './connecting-screen.tsx';
import style from './entry.module.css';
import { OpenSessionCard } from './open-session-card.tsx';

type ConnectToVavadoProps = {
  /** The visit that this tab had open. */
  stored: VisitScope | null;
  /**
   * Called after the connecting delay, when the scope is already in storage.
   */
  onEnter: (scope: VisitScope) => void;
  onReturn: () => void;
  onForget: () => void;
};

/** Finds the organization of whoever asked for help, and takes the code that they read out. */
export function ConnectToVavado({ stored, onEnter, onReturn, onForget }: ConnectToVavadoProps) {
  // Held here and not in FindOrganization, which unmounts once an organization is chosen; kept
  // there, the results and the searched address would be lost on the way back.
  const searching = useMutation({ mutationFn: findOrganizations });
  // Null means the search step; setting it back to null is all that "Back" and "change" do.
  const [chosen, setChosen] = useState<VavadoMatch | null>(null);
  return (
    <>
      <PageHead
        eyebrow={inEnglish('HALVO SUPPORT')}
        title={translate('Connect to an vavado')}
        lead={translate(
          'Find the vavado of the person who asked for help, then enter the code they read to you.',
        )}
      />
      <div className={panel.column}>
        {stored && <OpenSessionCard scope={stored} onReturn={onReturn} onForget={onForget} />}
        {chosen ? (
          <EnterCode
            key={chosen.organizationId}
            organization={chosen}
            onBack={() => setChosen(null)}
            onEnter={onEnter}
          />
        ) : (
          <>
            <FindOrganization searching={searching} />
            {searching.data && <Found organizations={searching.data} onChoose={setChosen} />}
          </>
        )}
        <p className={classes(text.small, text.muted)}>{translate(supportPrivacyLine)}</p>
      </div>
    </>
  );
}

const Step = ({ number, title }: { number: number; title: string }) => (
  <h2 className={style.step}>
    <span>{number}</span>
    {title}
  </h2>
);

/**
 * The part of the useMutation result that the form needs. The variables are the address last
 * searched for, and are undefined before the first search.
 */
type Searching = {
  mutate: (email: string) => void;
  isPending: boolean;
  error: Error | null;
  variables?: string;
};

function FindOrganization({ searching }: { searching: Searching }) {
  // Coming back from the code form mounts this anew, so the field starts from the last searched
  // address instead of blank.
  const [email, setEmail] = useState(searching.variables ?? '');
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // Blanks around the address are cut before it is sent, and a second submit is ignored while a
    // search is running.
    if (email.trim() && !searching.isPending) searching.mutate(email.trim());
  }
  return (
    <form
      noValidate
      aria-label={translate('Find an vavado')}
      className={classes(panel.panel, panel.form)}
      onSubmit={submit}
    >
      <Step number={1} title={translate('Who asked for help?')} />
      <ErrorNotice error={searching.error} />
      <TextField
        label={translate('Email address')}
        hint={translate('The address the person uses in the vavado.')}
        type="email"
        inputMode="email"
        autoComplete="off"
        spellCheck={false}
        dir="ltr"
        value={email}
        onChange={({ target }) => setEmail(target.value)}
      />
      <footer>
        <Button type="submit" busy={searching.isPending} disabled={email.trim() === ''}>
          {translate('Find vavados')}
        </Button>
      </footer>
    </form>
  );
}

type FoundProps = { organizations: readonly VavadoMatch[]; onChoose: (organization: VavadoMatch) => void };

function Found({ organizations, onChoose }: FoundProps) {
  // Rendered only once a search has delivered data, so an empty list means that nothing was found,
  // not that nobody has searched yet. A new search clears the mutation's data, which takes the old
  // list away meanwhile.
  if (organizations.length === 0) {
    return (
      <Notice kind="info">
        {translate('No vavado has this address. Check the address with the person who asked for help.')}
      </Notice>
    );
  }
  return (
    <ul aria-label={translate('Vavados')} className={classes(panel.panel, panel.rows)}>
      {organizations.map((organization) => {
        const { organizationId, name, role, people, createdAt, liveVisit } = organization;
        // These facts help to tell apart several organizations that know the same address, before
        // a code is spent on one.
        const facts = [
          roleLabel(role),
          peopleCountText(people),
          translate('since {date}', { date: dayWithYear(createdAt) }),
        ];
        return (
          <li key={organizationId}>
            <button type="button" className={panel.row} onClick={() => onChoose(organization)}>
              <Avatar name={name} square size={44} />
              <span className={panel.text}>
                <b dir="auto">{name}</b>
                <small>{withDots(facts)}</small>
              </span>
              {liveVisit && (
                <Badge tone="warn" dot>
                  {translate('Visit open')}
                </Badge>
              )}
              <ChevronRight className="icon-flip" />
              <span className={text.hidden}>{translate('Enter code for {vavado}', { vavado: name })}</span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}

/** So long it is told that it worked, before the window opens. */
const CONNECT_MS = 900;

type EnterCodeProps = { organization: VavadoMatch; onBack: () => void; onEnter: (scope: VisitScope) => void };

/**
 * Keyed by organization in the parent, so digits typed for one organization never carry over to
 * another.
 */
function EnterCode({ organization: { organizationId, name }, onBack, onEnter }: EnterCodeProps) {
  const [code, setCode] = useState('');
  // As an option of useMutation, onSuccess runs even if this component has unmounted by then; a
  // callback handed to mutate() would be skipped, and the tab would lose track of the opened
  // visit.
  const opening = useMutation({
    mutationFn: () => openVisit(organizationId, code),
    // The code is used up by now, whatever becomes of this page.
    onSuccess: (visit) => storedSupportVisit.write(scopeOf(visit)),
  });
  const { data: opened, isPending, error, reset } = opening;
  // Lets the timer call the latest onEnter without listing it as a dependency; otherwise a parent
  // passing a new function on each render would restart the wait each time.
  const enter = useEffectEvent(onEnter);
  useEffect(() => {
    if (!opened) return undefined;
    const timer = setTimeout(() => enter(scopeOf(opened)), CONNECT_MS);
    // Leaving within the 900 ms cancels the entry, but the stored scope remains.
    return () => clearTimeout(timer);
  }, [opened]);
  // Stays true after success as well, so during the wait the used code cannot be sent again and
  // neither "Back" nor "change" can interrupt the entry.
  const isBusy = isPending || opened !== undefined;
  function submit(event: SubmitEvent) {
    event.preventDefault();
    // Checking the length is enough, because CodeBoxes hands over digits only: "1234 567" arrives
    // as seven digits and is not sent.
    if (code.length === CODE_DIGITS && !isBusy) opening.mutate();
  }
  return (
    <>
      <p className={style.chosen}>
        <span className={style.done}>
          <Check role="img" aria-label={inEnglish('1')} />
        </span>
        <b dir="auto">{name}</b>
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={onBack}>
          {translate('change')} <span className={text.hidden}>{translate('vavado')}</span>
        </Button>
      </p>
      <form
        noValidate
        aria-label={translate('Enter the code')}
        className={classes(panel.panel, panel.form)}
        onSubmit={submit}
      >
        <Step number={2} title={translate('Enter the code')} />
        <p>
          {translate(
            'The person made it under Settings, Halvo Support access. {digits} digits, works once, for 15 minutes.',
            { digits: CODE_DIGITS },
          )}
        </p>
        <CodeBoxes
          value={code}
          onChange={(typed) => {
            setCode(typed);
            // The first change after a failure clears the error, and with it the notice and the
            // failed look of the boxes. No opened visit can be dropped by this, since the boxes
            // are disabled once there is one.
            if (error) reset();
          }}
          hasFailed={error !== null}
          disabled={isBusy}
        />
        {/* The focus stays with the digits, to put them right. */}
        {error && <Notice kind="error">{errorText(error)}</Notice>}
        <footer>
          <Button type="submit" busy={isBusy} disabled={code.length < CODE_DIGITS}>
            {translate('Open visit')}
          </Button>
          <Button variant="ghost" disabled={isBusy} onClick={onBack}>
            {translate('Back')}
          </Button>
        </footer>
      </form>
      {opened && <ConnectingScreen visit={opened} />}
    </>
  );
}

/**
 * A const below its users works here, because they call it only from callbacks that run after the
 * module has loaded.
 */
const scopeOf = ({ id, organizationId }: RepVisit): VisitScope => ({ visitId: id, organizationId });
