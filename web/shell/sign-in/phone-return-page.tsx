import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** Where a sign-in or a consent that began in the phone app ends, when the phone shows the page in place of the app. */
export const PhoneReturnPage = () => (
  <AuthCard title={translate('Finish in the Halvo Varno app')}>
    <p>
      {translate(
        'Go back to the Halvo Varno app on your phone. If it does not go on there, begin again in the app.',
      )}
    </p>
  </AuthCard>
);
