/*
 * Tells people about the assistant in two separate ways: a banner whose words follow the state,
 * and a sound. Neither starts the other, so the caller has to do both.
 */
import { sibboNoticeSounds, sibboNoticeText } from '#shared/vocabulary/presentations.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './sibbo-notice.module.css';

type SibboNoticeProps = {
  state: 'joining' | 'live' | 'paused';
  /** `over`: on the slides. */
  placed?: 'over' | 'presenter';
  note?: string | undefined;
};

/** Everybody has to know that the assistant takes notes. */
export function SibboNotice({ state, placed = 'over', note }: SibboNoticeProps) {
  const isPaused = state === 'paused';
  // The keys have to cover each state in the props: a new state without a title here fails the
  // type check.
  const title = {
    joining: translate('Sibbo is joining…'),
    live: translate('Sibbo is listening'),
    paused: translate('Sibbo is paused'),
  }[state];
  return (
    <div role="status" className={classes(style.notice, style[placed], isPaused && style.paused)}>
      <i aria-hidden="true" />
      <p>
        <b>{title}</b> <span>{translate(sibboNoticeText)}</span>{' '}
        {isPaused && <span>{translate('Nothing is heard or kept while Sibbo is paused.')}</span>}{' '}
        {note && <span>{note}</span>}
      </p>
    </div>
  );
}

/** Says it aloud, once, where the browser lets it. */
export function playSibboNotice(kind: keyof typeof sibboNoticeSounds): void {
  // Browsers may reject play() before the person has touched the page. The rejection is swallowed,
  // so a caller can't tell whether the sound was heard.
  new Audio(sibboNoticeSounds[kind]).play().catch(() => {});
}
