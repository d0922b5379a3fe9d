/*
 * Shows what the breathing exercise is and leads to its page; it posts nothing and uses only
 * `onClose` of the props it shares with the other tabs.
 */
import { useNavigate } from 'react-router';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { recessBreatheBlurb } from '../breathe/breathing.ts';
import style from './play-tab.module.css';
import type { RecessTabProps } from './recess-tab.ts';

export function BreatheTab({ onClose }: RecessTabProps) {
  const navigate = useNavigate();
  return (
    <div role="tabpanel" id="panel-breathe" aria-labelledby="tab-breathe" className={style.tab}>
      <p>{translate(recessBreatheBlurb)}</p>
      <div>
        <Button
          onClick={() => {
            // Closing is asked for before the route changes, and the result of `navigate` is not
            // waited for.
            onClose();
            void navigate('/app/recess/breathe');
          }}
        >
          {translate('Start breathing')}
        </Button>
      </div>
    </div>
  );
}
