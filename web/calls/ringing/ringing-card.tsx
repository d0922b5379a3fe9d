/*
 * Draws the card that both ringing views share and decides whose name stands on it. The views
 * supply the label, the second line and the buttons; `callerOf` is exported so that they can leave
 * out a second line that would only repeat the name.
 */
import type { ReactNode } from 'react';
import type { Call } from '#shared/records/calls.ts';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { OverEverything, showOverEverything } from '#web/foundation/ui/over-everything.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ringing-card.module.css';

/** Whoever rang the person: the caller, or somebody who added them later. */
export function callerOf({ addedBy, startedBy }: Call): { membershipId: string; name: string } {
  // When somebody added the person later, that one counts as the caller, even if another person
  // started the call.
  const { membershipId, name } = addedBy ?? startedBy;
  // `||` and not `??`, so an empty name also becomes "Someone".
  return { membershipId, name: name || translate('Someone') };
}

type RingingCardProps = {
  label: string;
  call: Call;
  /** What else there is to know of it. */
  about: string | null;
  children: ReactNode;
};

export function RingingCard({ label, call, about, children }: RingingCardProps) {
  // The same function the views compare against, so the fallback name matches there as well.
  const { membershipId, name } = callerOf(call);
  return (
    <OverEverything>
      <div
        ref={showOverEverything}
        popover="manual"
        role="alertdialog"
        tabIndex={-1}
        aria-label={label}
        aria-live="assertive"
        className={style.card}
      >
        <PersonAvatar membershipId={membershipId} name={name} size={48} className={style.rings} />
        <div className={style.who}>
          <p className={text.clip} title={name}>
            {translate('{from} is calling', { from: name })}
          </p>
          {about && (
            <p dir="auto" className={text.clip} title={about}>
              {about}
            </p>
          )}
        </div>
        <div className={style.actions}>{children}</div>
      </div>
    </OverEverything>
  );
}
