import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './play-tab.module.css';
import { RecessPlaceNote } from './recess-place-note.tsx';
import type { RecessTabProps } from './recess-tab.ts';

/** Ten minutes off for everybody who joins. */
export const BreakTab = ({ invitation: { place, canPost, isSending, send } }: RecessTabProps) => (
  <div role="tabpanel" id="panel-break" aria-labelledby="tab-break" className={style.tab}>
    <p>
      {translate(
        'Post a ten-minute break here. Whoever joins gets paired up for a quick game, and everyone gets a gentle "back to work" when it ends.',
      )}
    </p>
    <div>
      <Button
        busy={isSending}
        disabled={!canPost}
        onClick={() => send({ groupGame: { kind: 'break', options: {} } })}
      >
        {translate('Post a break')}
      </Button>
    </div>
    {place && <RecessPlaceNote place={place} />}
  </div>
);
