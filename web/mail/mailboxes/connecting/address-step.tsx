/*
 * Draws the first step of adding a mailbox: who sees it, the one-click ways to connect, and the
 * fields for address and name. It holds no form state: values come in through form, and edits go
 * out through change, which the dialog merges. Somebody who needs an approval is also shown,
 * through Allowance, how many mailboxes they may add and how much storage is used.
 */
import { inEnglish } from '#shared/words.ts';
import { formatSize } from '#web/foundation/format.ts';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useStorage } from '../../queries.ts';
import style from './connecting.module.css';
import { NewMailboxAccess } from './new-mailbox-access.tsx';
import type { NewMailboxForm } from './new-mailbox-form.ts';
import { OneClickConnect, useOneClickProviders } from './one-click-connect.tsx';

type AddressStepProps = {
  form: NewMailboxForm;
  /**
   * Takes just the fields that differ; the rest of the form stays as it is.
   */
  change: (changed: Partial<NewMailboxForm>) => void;
  /** The person needs an approval. */
  request: boolean;
  /**
   * What the server lookup failed with, or null. As its type is unknown, it is turned into a
   * Boolean before it decides whether the way to manual settings is offered, so the value itself
   * is never rendered.
   */
  error: unknown;
  /** Goes on without having found its servers. */
  onSkip: () => void;
};

export function AddressStep({ form, change, request, error, onSkip }: AddressStepProps) {
  const { access, name, address } = form;
  // Governs only the “or set it up step by step” line, which would make no sense with nothing
  // above it to choose from.
  const isOneClick = useOneClickProviders().length > 0;
  return (
    <>
      {request && <Allowance />}
      <NewMailboxAccess request={request} access={access} onChange={(next) => change({ access: next })} />
      <OneClickConnect lead access={access} />
      {isOneClick && <p className={style.or}>{translate('or set it up step by step')}</p>}
      <ErrorNotice error={error} />
      {Boolean(error) && (
        <Button variant="secondary" className={style.start} onClick={onSkip}>
          {translate('Enter settings myself')}
        </Button>
      )}
      <TextField
        label={translate('What email address do customers write to?')}
        // Whoever comes back to it has typed one.
        autoFocus={address !== ''}
        type="email"
        dir="ltr"
        autoComplete="off"
        placeholder={inEnglish('info@example.com')}
        maxLength={254}
        value={address}
        onChange={({ target }) => change({ address: target.value })}
      />
      <TextField
        label={translate('Name your team sees')}
        dir="auto"
        autoComplete="off"
        placeholder={translate('e.g. Front desk')}
        maxLength={80}
        value={name}
        onChange={({ target }) => change({ name: target.value })}
      />
      <p className={style.hint}>
        {translate(
          'Next, Halvo Varno works out where this address’s email lives and tells you what to do there. You don’t need to know any server settings.',
        )}
      </p>
    </>
  );
}

/** What somebody may add who is not in charge. */
function Allowance() {
  // The two queries load separately, and each paragraph waits for its own data, so one can appear
  // before the other or without it.
  const { data: settings } = useVavadoSettings();
  const { data: storage } = useStorage(true);
  // Undefined until the settings have arrived, which is why the check below compares with
  // undefined: a limit of 0 is still shown, as “up to 0 mailboxes”. Only 1 takes the singular. For
  // storage, a limitBytes of null means that there is no limit.
  const n = settings?.mailboxesPerPerson;
  return (
    <div>
      {n !== undefined && (
        <p>
          {n === 1
            ? translate('You can add up to {n} mailbox.', { n })
            : translate('You can add up to {n} mailboxes.', { n })}
        </p>
      )}
      {storage && (
        <p className={style.hint}>
          {translate('Its email uses the vavado’s storage: {used} of {limit} used.', {
            used: formatSize(storage.usedBytes),
            limit: storage.limitBytes === null ? translate('no limit') : formatSize(storage.limitBytes),
          })}
        </p>
      )}
    </div>
  );
}
