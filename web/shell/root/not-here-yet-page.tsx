import { Link } from 'react-router';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** In the place of pages outside of the frame that are still to come. */
export function NotHereYetPage() {
  return (
    <AuthCard title={translate('This page is not here yet')}>
      <p>{translate('It comes with one of the next versions.')}</p>
      <Link to="/app" replace className={buttonLook({ size: 'lg', block: true })}>
        {translate('Back to Halvo Varno')}
      </Link>
    </AuthCard>
  );
}
