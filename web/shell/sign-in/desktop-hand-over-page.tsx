/*
 * Turns the query of the current address into a link for the desktop app and opens it. Without
 * such a link the person is told to go back to the app and start again. The kind of hand-over
 * picks the words from the tables at the end, and an `error` in the query swaps the message of
 * success for one about cancelling.
 */
import { AppWindow } from 'lucide-react';
import { useEffect } from 'react';
import { Link, useLocation } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { BesideIcon } from './beside-icon.tsx';
import { desktopHandOverLink, type HandOver } from './desktop-hand-over.ts';
import style from './sign-in.module.css';

/** What is handed over. A calendar comes the way of the mailboxes. */
type Matter = HandOver | 'calendar';

/** Where the browser's part of a sign-in or of a provider's consent ends: it opens the desktop app. */
export function DesktopHandOverPage({ kind: way }: { kind: HandOver }) {
  const { search } = useLocation();
  const link = desktopHandOverLink(way, search);
  // Changes the words only: the link above is still made from `way`. The mere presence of
  // `calendar` counts, whatever its value.
  const kind = new URLSearchParams(search).has('calendar') ? 'calendar' : way;
  return link ? <OpeningPage kind={kind} link={link} search={search} /> : <LostPage kind={kind} />;
}

function OpeningPage({ kind, link, search }: { kind: Matter; link: string; search: string }) {
  // `?error=access_denied` counts as cancelled, an empty `error=` does not. The link is opened in
  // both cases, so the app hears of a cancelled attempt too.
  const isCancelled = Boolean(new URLSearchParams(search).get('error'));
  // Runs again only when the link changes, so another render does not open the app twice. The
  // button below holds the same link for when the browser did not follow this one.
  useEffect(() => location.assign(link), [link]);
  return (
    <AuthCard title={isCancelled ? translate('Back to Halvo Varno') : translate('Opening Halvo Varno…')}>
      <BesideIcon icon={<AppWindow />}>
        {isCancelled ? cancelledText(kind) : doneTexts[kind]()} {translate('If your browser asks, choose')}{' '}
        <b>{translate('Open Halvo Varno')}</b>.
      </BesideIcon>
      <a href={link} className={buttonLook({ size: 'lg', block: true })}>
        {translate('Open Halvo Varno')}
      </a>
      <small className={classes(text.small, text.muted, style.after)}>
        {translate('You can close this tab once Halvo Varno has opened.')}
      </small>
    </AuthCard>
  );
}

/** Without an answer that the app could take. */
function LostPage({ kind }: { kind: Matter }) {
  // The sentence is joined from three pieces, and the spaces at their beginnings belong to it: "go
  // back to it and", " sign in", " again."
  return (
    <AuthCard title={translate('Finish in the Halvo Varno app')}>
      <p>
        {translate(
          'This page hands {what} over to the Halvo Varno app on your computer. If the app did not open, go back to it and',
          { what: whatOf(kind) },
        )}
        {againText[kind]()}
        {translate(' again.')}
      </p>
      <Link to="/app" className={buttonLook({ variant: 'secondary', size: 'lg', block: true })}>
        {translate('Use Halvo Varno in this browser instead')}
      </Link>
    </AuthCard>
  );
}

/**
 * Functions and not strings, so that `translate` runs when a page is drawn and not when the module
 * loads. The `Record` type makes a new kind of matter fail the type check until each table has
 * words for it.
 */
const againText: Record<Matter, () => string> = {
  auth: () => translate(' sign in'),
  mail: () => translate(' connect the mailbox'),
  calendar: () => translate(' connect the calendar'),
};

/**
 * Worded to fit both sentences that take `{what}`: the one on the lost page and the one about
 * cancelling.
 */
const whatTexts: Record<Matter, () => string> = {
  auth: () => translate('signing in'),
  mail: () => translate('connecting the mailbox'),
  calendar: () => translate('connecting the calendar'),
};
const whatOf = (kind: Matter) => whatTexts[kind]();

const cancelledText = (kind: Matter) =>
  translate('Nothing was changed. Halvo Varno on your computer is told that {what} was cancelled.', {
    what: whatOf(kind),
  });

/**
 * Used only when the query has no `error`; otherwise `cancelledText` takes this place.
 */
const doneTexts: Record<Matter, () => string> = {
  auth: () => translate('You are signed in. Halvo Varno on your computer takes it from here.'),
  mail: () => translate('The mailbox is being added in Halvo Varno on your computer.'),
  calendar: () => translate('The calendar is being connected in Halvo Varno on your computer.'),
};
