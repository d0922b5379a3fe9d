/*
 * Lists the invitations that are still open, each with its role and dates and a button that
 * cancels it. The list comes from the parent, and a row leaves only when that list changes, not by
 * anything done here. One mutation serves all the rows, so they share its error notice above the
 * list.
 */
import { useMutation } from '@tanstack/react-query';
import type { TeamInvitation } from '#shared/records/team.ts';
import { formatDate, relativeTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { cancelInvitation } from '#web/guests/public/queries.ts';
import { ranOut } from '#web/guests/public/ran-out.ts';
import { PersonRow } from './person-row.tsx';

import style from './team-page.module.css';

/** Who was invited to the team and has not come yet. */
export function WaitingInvitations({ invitations }: { invitations: readonly TeamInvitation[] }) {
  const toast = useToast();
  // Holds only the latest cancellation: its variables are the id of the invitation pressed last,
  // which is how a row knows that the busy state is its own.
  const cancelling = useMutation({
    mutationFn: cancelInvitation,
    onSuccess: () => toast(translate('Invitation cancelled')),
  });
  // With nobody waiting the whole panel goes, heading and error notice included.
  if (invitations.length === 0) return null;
  // The tabIndex of -1 lets a script put the focus on the section without making it a stop for the
  // Tab key. It is needed when a cancelled row takes the focused button with it. In each row, the
  // words from ranOut replace the invited and expiry dates once it gives any.
  return (
    <section className={panel.panel} tabIndex={-1} aria-label={translate('Invitations waiting')}>
      <header className={panel.head}>
        <h2>{translate('Waiting to join')}</h2>
      </header>
      <div className={style.problem}>
        <ErrorNotice error={cancelling.error} />
      </div>
      <ul className={classes(panel.rows, style.people)}>
        {invitations.map(({ id, email, role, createdAt, expiresAt }) => (
          <PersonRow
            key={id}
            avatar={<Avatar name={email} size={46} />}
            name={email}
            facts={[
              roleLabel(role),
              ...(ranOut(expiresAt) ?? [
                translate('invited {date} · link expires {when}', {
                  date: formatDate(createdAt),
                  when: relativeTime(expiresAt),
                }),
              ]),
            ]}
          >
            <Button
              variant="secondary"
              size="sm"
              busy={cancelling.isPending && cancelling.variables === id}
              onClick={() => cancelling.mutate(id)}
            >
              {translate('Cancel invitation')}
            </Button>
          </PersonRow>
        ))}
      </ul>
    </section>
  );
}
