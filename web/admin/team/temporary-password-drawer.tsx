/*
 * Shows a newly made temporary password once, with whom it is for and the day until which it
 * works. The password comes in through a prop and goes out only to the screen and, on request, to
 * the clipboard. The fixed wording is taken through inEnglish instead of translate. Closing is
 * left to the parent, which has to drop the password in onClose.
 */
import type { TeamMember, TemporaryPassword } from '#shared/records/team.ts';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import style from './team-page.module.css';

/**
 * The password record does not say whose it is, so the name and the address travel with it.
 */
export type ShownPassword = TemporaryPassword & { member: Pick<TeamMember, 'displayName' | 'email'> };

/**
 * Without a year or a time: in American English this reads like "Thursday, March 5".
 */
const wholeDay: Intl.DateTimeFormatOptions = { weekday: 'long', month: 'long', day: 'numeric' };

/** Nobody is shown the password again, so that only a press on its button closes it. */
export function TemporaryPasswordDrawer({ shown, onClose }: { shown: ShownPassword; onClose: () => void }) {
  const { member, temporaryPassword, temporaryPasswordExpiresAt } = shown;
  const toast = useToast();
  // The browser may refuse to write to the clipboard, so "Copied" waits for the write to finish.
  // The password stays on the screen and can still be read out or selected.
  const copying = useAction(
    () => navigator.clipboard.writeText(temporaryPassword),
    () => toast(inEnglish('Copied')),
  );
  // oxlint-disable-next-line no-restricted-properties -- the drawer speaks English whatever the language, its date the browser's own
  const until = new Date(temporaryPasswordExpiresAt).toLocaleDateString(undefined, wholeDay);
  // The sentences are set left to right in bdi elements, so that their punctuation and the address
  // keep their places when the page around them runs right to left.
  return (
    <Drawer
      open
      firm
      onClose={onClose}
      title={`${inEnglish('Temporary password for ')}${member.displayName}`}
      footer={<Button onClick={onClose}>{inEnglish('I have given it to them')}</Button>}
    >
      <p>
        <bdi dir="ltr">
          {inEnglish('They sign in at Halvo Account with ')}
          <b className={style.address}>{member.email}</b>
          {inEnglish(' and this password, then choose their own. No email was sent.')}
        </bdi>
      </p>
      <div className={style.password}>
        <output aria-label={inEnglish('Temporary password')}>{temporaryPassword}</output>
        <Button variant="secondary" size="sm" busy={copying.isPending} onClick={() => copying.mutate()}>
          {inEnglish('Copy')}
        </Button>
      </div>
      <Notice kind="warn">
        <bdi dir="ltr">
          {inEnglish(
            'This is shown only now. Give it to them in person or by phone, not by email. It works until ',
          )}
          {until}
          {inEnglish('; after that, make a new one here.')}
        </bdi>
      </Notice>
    </Drawer>
  );
}
