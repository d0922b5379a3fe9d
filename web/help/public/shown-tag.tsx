import { LifeBuoy } from 'lucide-react';
import type { ShownItemKind } from '#shared/vocabulary/support-visits.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { useIsShownToSupport } from '../visits/support-visit.ts';

/** `at`: since when, as the reader's clock tells it. */
export const ShownToSupportTag = ({ at }: { at?: string }) => (
  <Badge tone="good">
    {at === undefined
      ? translate('Shown to Halvo Support')
      : translate('Shown to Halvo Support · {at}', { at })}
  </Badge>
);

type ItemProps = { kind: ShownItemKind; itemId: string };

/** Beside a message or an e-mail, for as long as the team shows it. */
export const ShownTag = ({ kind, itemId }: ItemProps) =>
  useIsShownToSupport(kind, itemId) && <ShownToSupportTag />;

/** The same where there is room for an icon alone. */
export const ShownIcon = ({ kind, itemId }: ItemProps) =>
  useIsShownToSupport(kind, itemId) && (
    <LifeBuoy role="img" aria-label={translate('Shown to Halvo Support')} />
  );
