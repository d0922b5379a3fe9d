import panel from '#web/foundation/look/panel.module.css';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** In the place of a screen whose feature is still to come. */
export function NotHereYet({ title }: { title: string }) {
  return (
    <>
      <PageHead title={title} />
      <section className={panel.panel}>
        <EmptyState
          title={translate('This page is not here yet')}
          text={translate('It comes with one of the next versions.')}
        />
      </section>
    </>
  );
}
