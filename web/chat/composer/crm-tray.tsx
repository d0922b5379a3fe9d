/*
 * Shows the record attached to the unsent message, which can be removed, followed by the titles of
 * those still being fetched. The attached one is read from the store and removed there, so this
 * component keeps no copy.
 */
import { CrmChip, FetchingChip } from '#web/crm/public/crm-card.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';
import { type UnsentStore, withoutRecord } from './unsent-message.ts';

/** The record of the CRM that goes with the message. */
export function CrmTray({ store, fetching }: { store: UnsentStore; fetching: readonly string[] }) {
  const attached = useStorePart(store, ({ crm }) => crm);
  // With neither, there is no list at all, not an empty one with a label.
  if (!attached && fetching.length === 0) return null;
  return (
    <ul className={style.records} aria-label={translate('Records from Halvo CRM')}>
      {attached && (
        <li>
          <CrmChip card={attached.card} onRemove={() => store.set(withoutRecord)} />
        </li>
      )}
      {fetching.map((title) => (
        <li key={title}>
          <FetchingChip title={title} />
        </li>
      ))}
    </ul>
  );
}
