/*
 * Shows a starred badge for a top client, with a tooltip that tells how a client earns it; the
 * caller decides who gets it.
 */
import { Star } from 'lucide-react';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './top-client-badge.module.css';

export const TopClientBadge = () => (
  <span
    className={style.top}
    title={translate('Among your top tenth of clients by amount billed in the last 12 months (Halvo CRM)')}
  >
    <Badge tone="lemon">
      <Star />
      {translate('Top client')}
    </Badge>
  </span>
);
