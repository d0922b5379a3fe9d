/*
 * Shows earlier asks as buttons that hand their full text to onAsk, with a link that calls
 * onForget. It stores nothing itself. The text serves as the React key, so the asks must differ
 * from each other, as rememberAsk sees to.
 */
import { History } from 'lucide-react';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';

type RecentAsksProps = { asks: readonly string[]; onAsk: (ask: string) => void; onForget: () => void };

export function RecentAsks({ asks, onAsk, onForget }: RecentAsksProps) {
  // With no asks, the heading and the link to forget them are left out as well.
  if (asks.length === 0) return null;
  return (
    <div className={style.recent}>
      <span className={classes(style.title, style.talk)}>
        <History />
        {translate('Recent')}
      </span>
      {asks.map((ask) => (
        <Button key={ask} variant="secondary" size="sm" title={ask} onClick={() => onAsk(ask)}>
          <span dir="auto" className={text.clip}>
            {ask}
          </span>
        </Button>
      ))}
      <button type="button" className={classes(text.link, text.small, style.forget)} onClick={onForget}>
        {translate('Forget these')}
      </button>
    </div>
  );
}
