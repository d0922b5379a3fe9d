/*
 * Shows what an invitation offers and lets its reader join. The token comes from the link's
 * fragment or, after a sign-in, from the tab, where it is kept until the invitation is accepted.
 * Two queries describe the invitation, and the guest preview decides between the text for a guest
 * and the one for a member. Both texts end in `WayIn`, which shows the join button to somebody
 * signed in, the way to sign in to others, and a warning once the invitation is no longer open.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { type ReactNode, useEffect, useMemo } from 'react';
import { Link, useLocation, useNavigate } from 'react-router';
import type { InvitationPreview } from '#shared/records/guests.ts';
import type { Me } from '#shared/records/me.ts';
import { ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { signInRedirect } from '#web/foundation/api.ts';
import { maySignOut } from '#web/foundation/device/before-sign-out.ts';
import type { Visitor } from '#web/foundation/feature.ts';
import { signOutFromPage } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { keepToken, takeToken } from './invitation-token.ts';
import style from './invite.module.css';
import { acceptInvitation, guestPreviewQuery, invitationQuery } from './queries.ts';

/** Where the link of an invitation leads. */
export function InvitePage({ me, refresh }: Visitor) {
  // A new link may be opened where an old one still shows: only the fragment changes then, and the page does not load anew.
  const { hash } = useLocation();
  // The memo matters when the token came from the tab: accepting removes it there, and reading it
  // again on the next render would give null and bring up the notice about an incomplete link.
  // Only a new fragment makes it read again.
  const token = useMemo(() => takeToken(hash), [hash]);
  return (
    <AuthCard title={translate('You are invited')}>
      {token ? (
        <Invitation key={token} token={token} me={me} refresh={refresh} />
      ) : (
        <Notice kind="warn">
          {translate('This invitation link is incomplete. Open it from your email again.')}
        </Notice>
      )}
    </AuthCard>
  );
}

/**
 * Keyed by the token, so another link starts afresh, without the error or the progress of the one
 * before.
 */
function Invitation({ token, me, refresh }: Visitor & { token: string }) {
  // The token is kept first and then taken out of the address. Signing in leads back to a bare
  // `/invite`, where the tab is the only place left to find it. `history.state` is passed on so
  // that the entry's state is not lost.
  useEffect(() => {
    keepToken(token);
    // It need not stand in the address for others to see.
    if (location.hash) history.replaceState(history.state, '', '/invite');
  }, [token]);
  const navigate = useNavigate();
  const guest = useQuery(guestPreviewQuery(token));
  const { data: invitation, error } = useQuery(invitationQuery(token));
  const joining = useMutation({
    // The order counts. The token is forgotten only after the server has accepted it, so a failed
    // attempt can be repeated, even after a reload. `refresh` is awaited because the move to
    // `/app` follows at once and should find the new membership.
    mutationFn: async () => {
      await acceptInvitation(token);
      keepToken(null);
      await refresh();
    },
    onSuccess: () => navigate('/app'),
  });
  // Waits for the guest preview as well, or a guest would see the text for members for a moment. A
  // failed preview is no longer pending and does not hold up the page. An error of the invitation
  // ends the wait too, so that it can be shown.
  if (guest.isPending || (!invitation && !error)) return <SkeletonRows rows={2} />;
  // Built in one place because both kinds of invitation share the mutation. It is made even when
  // nobody is signed in, but `WayIn` does not show it then.
  const join = (
    <Button size="lg" block busy={joining.isPending} onClick={() => joining.mutate()}>
      {translate('Join as {email}', { email: me?.user.email ?? '' })}
    </Button>
  );
  return (
    <>
      <ErrorNotice error={joining.error ?? error} />
      {invitation &&
        (guest.data?.guest ? (
          <GuestInvitation invitation={invitation} channels={guest.data.channels} me={me} join={join} />
        ) : (
          <MemberInvitation invitation={invitation} me={me} join={join} />
        ))}
    </>
  );
}

/**
 * `join` is the finished button, so the texts below need to know nothing of the token or the
 * mutation.
 */
type InvitationProps = { invitation: InvitationPreview; me: Me | null; join: ReactNode };

/**
 * One channel or several changes the wording in two places, here and in the muted line below, so
 * both go by `isOne`.
 */
function GuestInvitation({ invitation, channels, me, join }: InvitationProps & { channels: string[] }) {
  const { organizationName, emailHint: email, state } = invitation;
  const isOne = channels.length === 1;
  return (
    <>
      <p className={style.lead}>
        <b>{organizationName}</b> {translate('invites you to follow')}{' '}
        {isOne ? translate('its channel') : translate('its channels')}{' '}
        <b>{withCommas(channels.map((name) => `#${name}`))}</b> {translate('on Halvo Varno, as a guest.')}{' '}
        {translate('The invitation was sent to {email}.', { email })}
      </p>
      <p className={text.muted}>
        {translate('As a guest you read and write in {what} only.', {
          what: isOne ? translate('this channel') : translate('these channels'),
        })}
      </p>
      {state === 'open' && (
        <Notice kind="info">
          {translate(
            'This invitation is for {email}. Sign in or create a Halvo Account with exactly that address to join; another address cannot use it.',
            { email },
          )}
        </Notice>
      )}
      <WayIn invitation={invitation} me={me}>
        {join}
        <OtherAccount />
      </WayIn>
    </>
  );
}

/**
 * Names the role in place of channels. Unlike the guest's text it has no notice about the exact
 * address and no button for changing the account.
 */
const MemberInvitation = ({ invitation, me, join }: InvitationProps) => (
  <>
    <p className={style.lead}>
      {translate('Join {vavado} on Halvo Varno as {role}.', {
        vavado: invitation.organizationName,
        role: translate(ROLE_LABELS[invitation.role]),
      })}{' '}
      {translate('The invitation was sent to {email}.', { email: invitation.emailHint })}
    </p>
    <WayIn invitation={invitation} me={me}>
      {join}
    </WayIn>
  </>
);

/** `children`: for somebody who is signed in. */
function WayIn({
  invitation: { state, emailHint },
  me,
  children,
}: Omit<InvitationProps, 'join'> & { children: ReactNode }) {
  // Comes before the question of who is signed in, so a join button never stands under an
  // invitation that cannot be accepted. Any state but `open` and `expired` reads as already used.
  if (state !== 'open') {
    return (
      <>
        <Notice kind="warn">
          {translate('This invitation has {state}. Ask for a new one.', {
            state: state === 'expired' ? translate('expired') : translate('already been used'),
          })}
        </Notice>
        {/* Many of those who have joined look for the way in here once more. */}
        {me && (
          <Link to="/app" className={buttonLook({ size: 'lg', block: true })}>
            {translate('Back to Halvo Varno')}
          </Link>
        )}
      </>
    );
  }
  if (me) return children;
  // The sign-in is told to come back to `/invite` without the token, which by then waits in the
  // tab.
  return (
    <>
      <FirstTimeAccountNote email={emailHint} />
      <Button size="lg" block onClick={() => signInRedirect('login', '/invite')}>
        {translate('Sign in or create a Halvo Account to join')}
      </Button>
    </>
  );
}

function OtherAccount() {
  // If `maySignOut` says no, nothing happens and the page stays as it is. Otherwise the reader
  // returns to `/invite`, again without a token in the address.
  const leaving = useAction(async () => {
    if (await maySignOut()) await signOutFromPage('/invite');
  });
  return (
    <>
      <p className={text.muted}>
        {translate(
          'Signed in with a different account? Sign out, then sign in or create a Halvo Account with the address this invitation was sent to.',
        )}
      </p>
      <Button variant="secondary" block busy={leaving.isPending} onClick={() => leaving.mutate()}>
        {translate('Sign out and use another account')}
      </Button>
    </>
  );
}

/**
 * Stands above the sign-in button, so only somebody who is not signed in sees it. The address is
 * the hint from the invitation, as the account must be made with that one.
 */
const FirstTimeAccountNote = ({ email }: { email: string }) => (
  <div className={style.note}>
    <b>{translate('New to Halvo?')}</b>
    <p>
      {translate(
        'There is no password yet. On the next page, choose "Create a Halvo Account" with the email address this invitation was sent to ({email}), or "Continue with Google" if that address is a Google account. Then you come back here to join.',
        { email },
      )}
    </p>
    <small>{translate('Already use Halvo CRM or Halvo Varno? Sign in as usual.')}</small>
  </div>
);
