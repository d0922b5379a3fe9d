/*
 * Lets a person with several organizations and none active pick the one to work in. A press
 * activates it on the server and then reads the person anew; with an organization set,
 * ShellChooser puts the app in the place of this page. A failure is shown above the list, which
 * can then be used again.
 */
import { useState } from 'react';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { placeIn } from '../organizations.ts';
import style from './organization-chooser.module.css';
import { activateOrganization } from './queries.ts';

export function OrganizationChooser() {
  const { me, refresh } = useMe();
  const [chosen, setChosen] = useState<string>();
  const [error, setError] = useState<unknown>();

  const choose = async (organizationId: string) => {
    // This disables every button until both requests are through, so that two choices cannot
    // overtake each other. Only the chosen one shows the spinner.
    setChosen(organizationId);
    setError(undefined);
    try {
      await activateOrganization(organizationId);
      // It has to follow the activation, or the person could come back still without an
      // organization. If only this step fails, another press repeats both.
      await refresh();
    } catch (failure) {
      setError(failure);
    }
    // Reached after a failure as well, since the catch does not throw on; otherwise the list would
    // stay disabled.
    setChosen(undefined);
  };

  return (
    <AuthCard title={translate('Choose an organization')}>
      <ErrorNotice error={error} />
      <ul className={style.list}>
        {me.organizations.map(({ id, name, role, guest }) => (
          <li key={id}>
            <PlainButton
              className={style.choice}
              disabled={chosen !== undefined}
              aria-busy={chosen === id || undefined}
              onClick={() => void choose(id)}
            >
              <Avatar name={name} seed={id} size={44} square />
              <span className={style.name}>
                <b>{name}</b>
                <span className={`${text.small} ${text.muted}`}>{placeIn(role, guest)}</span>
              </span>
              {chosen === id && <Spinner />}
            </PlainButton>
          </li>
        ))}
      </ul>
    </AuthCard>
  );
}
