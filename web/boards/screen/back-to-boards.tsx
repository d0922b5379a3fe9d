/*
 * A link with the look of a secondary button that leads to the list of boards.
 */
import { Link } from 'react-router';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';

export function BackToBoards() {
  return (
    <Link to="/app/lumra" className={buttonLook({ variant: 'secondary' })}>
      {translate('Back to boards')}
    </Link>
  );
}
