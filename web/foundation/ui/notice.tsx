/*
 * Renders the coloured boxes that tell how something went, and the banner of a development build.
 * `Notice` takes its icon and tone from one table, while `ErrorNotice` turns any error into text,
 * moves the focus to it and may offer another try.
 */
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { inEnglish } from '#shared/words.ts';
import { wasRefused } from '../api.ts';
import { classes } from '../look/classes.ts';
import { markPage } from '../look/mark-page.ts';
import tones from '../look/tones.module.css';
import { asEnglish, translate } from '../words.ts';
import type { Tone } from './badge.tsx';
import { errorText } from './errors.ts';
import style from './notice.module.css';

type NoticeKind = 'ok' | 'warn' | 'error' | 'info';

/**
 * Typed by `NoticeKind`, so a new kind does not compile until it has an icon and a tone here.
 */
const looks: Record<NoticeKind, { Icon: LucideIcon; tone: Tone }> = {
  ok: { Icon: CircleCheck, tone: 'good' },
  warn: { Icon: TriangleAlert, tone: 'warn' },
  error: { Icon: CircleAlert, tone: 'bad' },
  info: { Icon: Info, tone: 'sky' },
};

export function Notice({ kind, children }: { kind: NoticeKind; children: ReactNode }) {
  const { Icon, tone } = looks[kind];
  return (
    <div role={kind === 'error' ? 'alert' : 'status'} className={classes(style.notice, tones[tone])}>
      <Icon />
      <div>{children}</div>
    </div>
  );
}

type ErrorNoticeProps = {
  /**
   * Anything falsy counts as no error, so `null` and `undefined` both render nothing.
   */
  error: unknown;
  /** Reads once more what did not come. Not offered where the server has said no. */
  onRetry?: () => unknown;
};

/**
 * Tells why something failed, and takes the focus so that nobody misses it, but not from whoever writes in another form by then.
 * Nothing without an error.
 */
export function ErrorNotice({ error, onRetry }: ErrorNoticeProps) {
  const ref = useRef<HTMLDivElement>(null);
  // Runs when `error` changes, not at every render: the same object does not take the focus twice,
  // but a new one with the same text does.
  useEffect(() => {
    const form = ref.current?.closest('form');
    const active = document.activeElement;
    // Outside of a form this is never true, so the notice takes the focus even from a text box.
    // Within its own form it does so too.
    const isWritingElsewhere = form && !form.contains(active) && active?.matches('input, textarea');
    if (error && !isWritingElsewhere) ref.current?.focus();
  }, [error]);
  // Stands after the hooks, which React needs to run in the same order at every render.
  if (!error) return null;
  return (
    <div ref={ref} role="alert" tabIndex={-1} className={classes(style.notice, tones.bad)}>
      <CircleAlert />
      <div>
        {errorText(error)}
        {onRetry && !wasRefused(error) && (
          <>
            {' '}
            <button type="button" onClick={() => void onRetry()}>
              {translate('Try again')}
            </button>
          </>
        )}
      </div>
    </div>
  );
}

export function DevBanner() {
  // A layout effect, so the page is marked before it is painted; what `markPage` returns serves as
  // the cleanup.
  useLayoutEffect(() => markPage('under-banner'), []);
  return (
    <aside className={classes(style.banner, tones.warn)}>
      {asEnglish(inEnglish('Development build: email is not sent. Messages go to a development outbox.'))}
    </aside>
  );
}
