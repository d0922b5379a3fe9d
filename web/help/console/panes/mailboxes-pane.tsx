/*
 * Lists the mailboxes of the visited organization as buttons, each with its status, its last error
 * and the times of its last check and last mail. The answer of useVisitMailboxes goes through
 * VisitQueryView, which draws the list only once there is data. No choice is kept here: the chosen
 * mailbox comes in as the selection, and a press hands the new one to onSelect.
 */
import type { VisitMailbox } from '#shared/records/support-visits.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import panel from '#web/foundation/look/panel.module.css';
import { mailErrorText } from '#web/foundation/mail-errors.ts';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { translate } from '#web/foundation/words.ts';
import { useVisitMailboxes } from '../queries.ts';
import type { SelectionProps } from '../window/selection.ts';
import { joined, VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import { keyText } from './pane-words.ts';
import style from './panes.module.css';

export function VisitMailboxesPane({ scope, selection, onSelect }: SelectionProps) {
  return (
    <>
      <VisitPaneHead title={translate('Mailboxes')} />
      <VisitQueryView query={useVisitMailboxes(scope)}>
        {({ data }) =>
          data.length === 0 ? (
            <EmptyState title={translate('No mailboxes')} />
          ) : (
            <ul aria-label={translate('Mailboxes')} className={style.list}>
              {data.map((mailbox) => {
                const { id, name } = mailbox;
                // A selection can also be a ticket or a device, so the kind is compared before the
                // id. Pressing the chosen mailbox again sends null and clears the choice.
                const isSelected = selection?.kind === 'mailbox' && selection.id === id;
                return (
                  <li key={id} className={panel.panel}>
                    <button
                      type="button"
                      aria-pressed={isSelected}
                      className={style.pick}
                      onClick={() => onSelect(isSelected ? null : { kind: 'mailbox', id, name })}
                    >
                      <MailboxWords mailbox={mailbox} />
                    </button>
                  </li>
                );
              })}
            </ul>
          )
        }
      </VisitQueryView>
    </>
  );
}

/**
 * An error outranks the status: with lastError set, even 'ok' gives 'bad'. Without one, 'ok' gives
 * 'good' and any other status 'warn', so an unfamiliar status shows as a warning.
 */
function toneOf({ lastError, status }: VisitMailbox): Tone {
  if (lastError !== null) return 'bad';
  return status === 'ok' ? 'good' : 'warn';
}

function MailboxWords({ mailbox }: { mailbox: VisitMailbox }) {
  // A mailbox without a check says "never", while one without mail has no "Last mail" part at all,
  // because joined leaves out what is missing.
  const { name, status, lastError, archived, lastCheckedAt, lastReceivedAt } = mailbox;
  return (
    <>
      <span className={style.title}>
        <b dir="auto">{name}</b>
        <Badge tone={toneOf(mailbox)} dot>
          {keyText(status)}
        </Badge>
        {archived && <Badge>{translate('archived')}</Badge>}
      </span>
      {lastError !== null && (
        <span>{translate('Last error: {error}', { error: mailErrorText(lastError) })}</span>
      )}
      <small>
        {joined(
          translate('Checked {when}', {
            when: lastCheckedAt ? formatDateTime(lastCheckedAt) : translate('never'),
          }),
          lastReceivedAt && translate('Last mail {when}', { when: formatDateTime(lastReceivedAt) }),
        )}
      </small>
    </>
  );
}
