/*
 * Asks who will see a new mailbox's email: only oneself, some chosen people, or the whole team.
 * The choice lives with the caller; each change sends back a complete AccessChoice. With request
 * set, the wording speaks of a wish that still needs approval, but the options stay the same.
 */
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { translate } from '#web/foundation/words.ts';
import type { AccessChoice } from './access-choice.ts';
import style from './connecting.module.css';

type NewMailboxAccessProps = {
  access: AccessChoice;
  /**
   * Gets the whole choice, never a part of it, so both handlers below spread the current access
   * first. That keeps the ticked people when another option is picked: going from 'some' to 'team'
   * and back finds them still ticked, and accessPayload sends them only for 'some'.
   */
  onChange: (access: AccessChoice) => void;
  /** An Owner or Administrator decides about it. */
  request: boolean;
};

export function NewMailboxAccess({ access, onChange, request }: NewMailboxAccessProps) {
  const { me } = useMe();
  // The empty default lets the filter below run before the people have loaded.
  const { data: people = [] } = usePeople();
  // Guests never see tickets.
  const others = people.filter(({ membershipId, guest }) => !guest && membershipId !== me.membership?.id);
  // The ticks appear only for 'some'. Oneself is not in that list, because whoever adds the
  // mailbox sees it anyway.
  return (
    <div className={style.block}>
      <RadioChoices
        legend={
          request
            ? translate('Who should see this mailbox’s email?')
            : translate('Who sees this mailbox’s email?')
        }
        name="new-mailbox-access"
        value={access.who}
        onChange={(who) => onChange({ ...access, who })}
        options={[
          {
            value: 'me',
            label: translate('Only me'),
            text: translate(
              'For a personal or confidential mailbox. Nobody else sees its email, Administrators included.',
            ),
          },
          {
            value: 'some',
            label: translate('Me and people I choose'),
            text: translate('For example the directors, or the accounts team.'),
          },
          {
            value: 'team',
            label: translate('Everyone on the team'),
            text: translate('A shared address such as info@ or vavado@.'),
          },
        ]}
      />
      {access.who === 'some' &&
        (others.length === 0 ? (
          <p className={style.hint}>{translate('Nobody else is on the team yet.')}</p>
        ) : (
          <PeopleTicks
            legend={translate('Who else')}
            people={others}
            ticked={access.membershipIds}
            onChange={(membershipIds) => onChange({ ...access, membershipIds })}
          />
        ))}
      <p className={style.hint}>
        {request
          ? translate(
              'An Owner or Administrator approves this mailbox and who sees it before any email comes in.',
            )
          : translate(
              'Only the people chosen here see its email, from the very first message. An Owner can change this later.',
            )}
      </p>
    </div>
  );
}
