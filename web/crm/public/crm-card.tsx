/*
 * Draws a CRM record in its three states around a message: a linked card once it is in one, a
 * removable chip before sending, and a placeholder while it is being fetched. They keep no state
 * of their own and show what their props carry. Titles have `dir="auto"` in card and chip, so each
 * takes its direction from its own text.
 */
import { X } from 'lucide-react';
import type { CrmCard } from '#shared/rules/crm.ts';
import { crmCardKindLabels } from '#shared/vocabulary/crm.ts';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { RecordIcon } from '../record-icon.tsx';
import style from './crm-card.module.css';
import { CrmLinkTo } from './crm-link-to.tsx';

/** A record of the CRM, in a message. */
export function CrmCardView({ card: { kind, title, subtitle, url } }: { card: CrmCard }) {
  // The whole card is one link, so nothing inside may be a link or button itself.
  return (
    <CrmLinkTo href={url} className={classes(look.card, style.card)}>
      <span className={style.kind}>
        <RecordIcon kind={kind} />
        {translate(crmCardKindLabels[kind])}
      </span>
      <b dir="auto">{title}</b>
      {subtitle && <span dir="auto">{subtitle}</span>}
      <span className={style.open}>{translate('Open in Halvo CRM')}</span>
    </CrmLinkTo>
  );
}

/**
 * Needs only kind and title, so a record without `url` or `subtitle` can be shown too.
 */
type ChipProps = { card: Pick<CrmCard, 'kind' | 'title'>; onRemove: () => void };

/** The same before it is sent. */
export function CrmChip({ card: { kind, title }, onRemove }: ChipProps) {
  // Not a link, unlike the card, because it contains the remove button.
  return (
    <span className={style.chip}>
      <RecordIcon kind={kind} />
      <span>
        <b dir="auto">{title}</b>
        <small>{translate('{kind} in Halvo CRM', { kind: translate(crmCardKindLabels[kind]) })}</small>
      </span>
      <IconButton size="sm" label={translate('Remove {title}', { title })} icon={<X />} onClick={onRemove} />
    </span>
  );
}

/** While the CRM is asked for it. */
export const FetchingChip = ({ title }: { title: string }) => (
  <span className={style.chip} role="status">
    <Spinner />
    <span>{translate('Getting {title} from Halvo CRM…', { title })}</span>
  </span>
);
