/*
 * Tells what came of a change: what was done, drafts or a batch of replies to check, tickets that
 * were left alone, and the buttons to undo, try again or go on. It shows what the session put in
 * `result` and hands each press back to the caller. Its one concern of its own is the keyboard
 * focus, which it takes when the button that had it has disappeared.
 */
import { useEffect, useRef } from 'react';
import { Link } from 'react-router';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import style from './ask.module.css';
import type { AskResult, AskState } from './ask-session.ts';
import { AskRuleOffers } from './offers.tsx';
import { askTicketCount } from './phrases.ts';
import { ReplyBatchPanel } from './reply-batch-panel.tsx';

type AskResultViewProps = {
  result: AskResult;
  state: AskState;
  /** The ticket whose page is open. */
  onTicketId: string | null;
  onUndo: () => void;
  /** After a failure: what was done already is not done again. */
  onTryAgain: () => void;
  onAskElse: () => void;
  onClose: () => void;
  /** The person goes to another page. */
  onLeave: () => void;
};

export function AskResultView({ result, state, onTicketId, onLeave, ...on }: AskResultViewProps) {
  // `isCutShort` and `applyError` are both needed for "Try again". Undo sets `isCutShort` to
  // false, so if undoing fails its error shows without an offer to do the rest. `undo` is null
  // once all is taken back, which removes the Undo button and the rule offers.
  const { said, lines, skipped, undo, draft, batch, done, isCutShort } = result;
  const { isBusy, applyError } = state;
  // The whole block takes the focus, not a button in it; `tabIndex` -1 lets code focus it without
  // adding a stop for Tab.
  const place = useRef<HTMLDivElement>(null);
  // The button that was pressed is gone. A second press of Enter must not be Undo, and who writes meanwhile writes on.
  useEffect(() => takeFocus(place.current), []);
  // After a successful Undo its button is gone, and the focus with it. On the first render this
  // may run as well as the effect above, which does no harm, as the second call finds the focus
  // already taken.
  useEffect(() => {
    if (!undo) takeFocus(place.current);
  }, [undo]);
  return (
    <div ref={place} role="status" tabIndex={-1} className={style.status}>
      {(said || lines.length > 0) && (
        <Notice kind="ok">
          {said}
          {lines.length > 0 && (
            <ul>
              {lines.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          )}
        </Notice>
      )}
      {batch && <ReplyBatchPanel key={batch.id} batch={batch} onLeave={onLeave} />}
      {draft && (
        <p>
          {translate('The reply draft waits on the ticket. Nothing was sent.')}{' '}
          {draft === onTicketId ? (
            translate('It is under the email: check it, then send it.')
          ) : (
            <Link to={`/app/tickets/${draft}`} className={text.link} onClick={onLeave}>
              {translate('Open the ticket to check and send it')}
            </Link>
          )}
        </p>
      )}
      {skipped.length > 0 && (
        <Notice kind="warn">
          {translate('{what} left as they were:', { what: askTicketCount(skipped.length) })}
          <ul>
            {skipped.map(({ id, number, reason }) => (
              <li key={id}>{number > 0 ? `#${number}: ${translateSaid(reason)}` : translateSaid(reason)}</li>
            ))}
          </ul>
        </Notice>
      )}
      <div className={style.buttons}>
        {isCutShort && Boolean(applyError) && (
          <Button busy={isBusy} onClick={on.onTryAgain}>
            {translate('Try again')}
          </Button>
        )}
        {undo && (
          <Button variant="secondary" busy={isBusy} onClick={on.onUndo}>
            {lines.length > 1 ? translate('Undo all') : translate('Undo')}
          </Button>
        )}
        <Button variant="secondary" onClick={on.onAskElse}>
          {translate('Ask something else')}
        </Button>
        <Button variant="ghost" onClick={on.onClose}>
          {translate('Close')}
        </Button>
      </div>
      {undo && <AskRuleOffers done={done} />}
    </div>
  );
}

/**
 * Acts only when the focus is lost, so someone who is typing elsewhere is not pulled away.
 */
function takeFocus(place: HTMLElement | null): void {
  if (isFocusLost()) place?.focus();
}
