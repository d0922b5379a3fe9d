/*
 * Shows a code that was just made, with its digits while it can still be used and a reason in
 * their place once it can't. The state comes from the parent, the countdown from this device, and
 * the two are merged into one value that picks what is drawn. Both ways out, cancelling and making
 * a new code, end in `onDrop`, with which the parent forgets the digits.
 */
import { Copy } from 'lucide-react';
import type { NewSupportCode, SupportCodeState } from '#shared/records/support-visits.ts';
import { SUPPORT_CODE_MS } from '#shared/vocabulary/support-visits.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { useSecondsUntil } from '#web/foundation/countdown.tsx';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { CodeRing } from './code-ring.tsx';
import { useCancelSupportCode } from './use-visit-action.ts';
import style from './visits.module.css';

/** Why the digits help nobody any more. */
const OVER: Record<Exclude<SupportCodeState, 'waiting'>, Word> = {
  used: wordKey('Halvo Support has used this code. It works once.'),
  expired: wordKey('Ran out. Make a new code to let Halvo Support in.'),
  locked: wordKey('Somebody typed wrong codes too often, so this one is locked. Make a new code.'),
  cancelled: wordKey('Cancelled. Make a new code to let Halvo Support in.'),
};

type HeldCodeProps = {
  code: NewSupportCode;
  /** As the server knows it now. */
  state: SupportCodeState;
  /**
   * Called after the server has cancelled the code, or at once by the button for a new one. That
   * button sends nothing to the server.
   */
  onDrop: () => void;
};

/** The code that was made here, with its digits: nobody is told them a second time. */
export function HeldCode({ code: { id, code, expiresAt }, state, onDrop }: HeldCodeProps) {
  // The server's moment is moved to this device's clock, since the countdown runs on that. The
  // ring gets the same value, so the digits and the ring run out together.
  const until = onThisClock(Date.parse(expiresAt));
  const left = useSecondsUntil(until);
  // The countdown can reach zero before the server's new state is read. Only a waiting code is
  // turned into an expired one: with "used" and 0 seconds left it stays "used", so the more exact
  // reason is shown. Past "waiting", each value has its words in `OVER`.
  const now = state === 'waiting' && left === 0 ? 'expired' : state;
  // `onDrop` runs only on success. If cancelling fails, the digits stay, as the code may still
  // work.
  const cancelling = useCancelSupportCode(onDrop);
  return (
    <div className={style.held}>
      {(now === 'waiting' || now === 'expired') && (
        <CodeRing until={until} totalMs={SUPPORT_CODE_MS} label={translate('Time left on the code')} />
      )}
      {now === 'waiting' ? (
        <div className={style.words}>
          <output dir="ltr" className={style.digits} aria-label={translate('Support code')}>
            {code.slice(0, 4)} {code.slice(4)}
          </output>
          <p>{translate('Read this code to Halvo Support. It works once.')}</p>
          <span className={style.actions}>
            <CopyButton code={code} />
            <Button
              variant="ghost"
              size="sm"
              busy={cancelling.isPending}
              onClick={() => cancelling.mutate(id)}
            >
              {translate('Cancel code')}
            </Button>
          </span>
        </div>
      ) : (
        <div className={style.words}>
          <p role="status">{translate(OVER[now])}</p>
          <Button variant="secondary" onClick={onDrop}>
            {translate('Make a new code')}
          </Button>
        </div>
      )}
    </div>
  );
}

function CopyButton({ code }: { code: string }) {
  const toast = useToast();
  async function copy() {
    try {
      await navigator.clipboard.writeText(code);
      toast(translate('Copied'));
    } catch {
      // Also where there is no clipboard: browsers offer it to encrypted pages alone.
      toast(translate('Select it and copy it by hand.'), 'error');
    }
  }
  return (
    <Button variant="secondary" size="sm" icon={<Copy />} onClick={() => void copy()}>
      {translate('Copy')}
    </Button>
  );
}
