import { sibboNoticeText } from '#shared/vocabulary/presentations.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './sibbo-notice.module.css';

export { playSibboNotice } from '../listening/announcement.ts';

type SibboNoticeProps = {
  state: 'joining' | 'live' | 'paused';
  /** As it was said aloud; by default what presentations are told. */
  announcement?: string | undefined;
  /** `over`: on the slides; `call`: over the people in a call. */
  placed?: 'over' | 'presenter' | 'call';
  note?: string | undefined;
};

/** Everybody has to know that the assistant takes notes. */
export function SibboNotice({ state, announcement, placed = 'over', note }: SibboNoticeProps) {
  const isPaused = state === 'paused';
  const title = {
    joining: translate('Sibbo is joining…'),
    live: translate('Sibbo is listening'),
    paused: translate('Sibbo is paused'),
  }[state];
  return (
    <div role="status" className={classes(style.notice, style[placed], isPaused && style.paused)}>
      <i aria-hidden="true" />
      <p>
        <b>{title}</b> <span dir="auto">{announcement ?? translate(sibboNoticeText)}</span>{' '}
        {isPaused && <span>{translate('Nothing is heard or kept while Sibbo is paused.')}</span>}{' '}
        {note && <span className={style.note}>{note}</span>}
      </p>
    </div>
  );
}
