import { useEffect, useRef } from 'react';
import { ApiError } from '#web/foundation/api.ts';
import { askSignIn } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';

type ReauthNoticeProps = {
  error: unknown;
  /** Why the server wants to know who it is. */
  why: string;
  /** The page to come back to. */
  returnTo: string;
  /** What the button says. */
  confirmLabel?: string;
};

/**
 * Tells why something failed. Where the sign-in is too old for it, it leads to a fresh one, and takes the focus as errors do: it
 * may stand far above the button that was pressed.
 */
export function ReauthNotice({
  error,
  why,
  returnTo,
  confirmLabel = translate('Confirm with Halvo Account'),
}: ReauthNoticeProps) {
  const way = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (error) way.current?.focus();
  }, [error]);
  if (!(error instanceof ApiError && error.code === 'reauth_required')) return <ErrorNotice error={error} />;
  return (
    <Notice kind="warn">
      {why}{' '}
      <button ref={way} type="button" className={text.link} onClick={() => askSignIn('reauth', returnTo)}>
        {confirmLabel}
      </button>
    </Notice>
  );
}
