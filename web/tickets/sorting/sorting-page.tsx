/*
 * Lays out the settings page for filing and sharing tickets as a column of cards. It asks once
 * whether the person may manage these settings and hands the answer to each card, which fetches or
 * changes nothing through the page itself.
 */
import { useCan } from '#web/foundation/me.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { translate } from '#web/foundation/words.ts';
import { CategoriesCard } from './categories-card.tsx';
import { VavadoHoursCard } from './hours-card.tsx';
import { InternalTicketsCard } from './internal-tickets-card.tsx';
import { SortingRulesCard } from './rules-card.tsx';
import { SharingCard } from './sharing-card.tsx';

/** How tickets are filed and who gets them. */
export function SortingPage() {
  // `useCan` returns a function, which is called at once with the permission. Without it the cards
  // still show, under a notice saying who can change them.
  const manages = useCan()('varno.manage');
  return (
    <>
      <PageHead
        title={translate('Sorting and sharing')}
        lead={translate(
          'How tickets are filed and who gets them. A rule looks at the first email of a conversation, or at every email from the customer if you choose.',
        )}
      />
      <SettingsColumn>
        {!manages && <Notice kind="info">{translate('Owners and Administrators change these.')}</Notice>}
        <SharingCard manages={manages} />
        <InternalTicketsCard manages={manages} />
        <VavadoHoursCard manages={manages} />
        <SortingRulesCard manages={manages} />
        <CategoriesCard manages={manages} />
      </SettingsColumn>
    </>
  );
}
