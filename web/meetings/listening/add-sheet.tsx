/*
 * Asks whether Sibbo should join a call or a presentation, and shows beforehand the words that the
 * others will see. The press runs the add mutation from useSibboActions, whose pending state keeps
 * the button busy and whose error appears at the bottom of the sheet. It closes by onDone, on
 * success or when the person declines.
 */
import { callAnnouncementText } from '#shared/vocabulary/meetings.ts';
import { sibboNoticeText } from '#shared/vocabulary/presentations.ts';
import { CallSheet } from '#web/calls/public/call-sheet.tsx';
import text from '#web/foundation/look/text.module.css';
import { needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSibboActions } from './actions.ts';
import style from './listening.module.css';
import type { SibboTarget } from './queries.ts';

/**
 * onDone is called for closing, for "Not now" and after a successful add, so it does not tell the
 * caller which of them happened.
 */
type AddSibboSheetProps = { target: SibboTarget; onDone: () => void };

/** Before it comes, one reads what everybody will hear. */
export function AddSibboSheet({ target, onDone }: AddSibboSheetProps) {
  // The hook's own onSuccess puts the server's answer into the query cache first; the one given to
  // mutate then closes the sheet. After a failure the sheet stays open, so the person can press
  // again.
  const { add } = useSibboActions(target);
  // Whatever is not a call is worded as a presentation.
  const isCall = target.kind === 'call';
  return (
    <CallSheet
      title={isCall ? translate('Add Sibbo to this call?') : translate('Add Sibbo to this presentation?')}
      onClose={onDone}
      footer={
        <>
          <Button busy={add.isPending} onClick={() => add.mutate(undefined, { onSuccess: onDone })}>
            {translate('Add Sibbo')}
          </Button>
          <Button variant="secondary" onClick={onDone}>
            {translate('Not now')}
          </Button>
        </>
      }
    >
      <div className={style.adding}>
        <p>
          {isCall
            ? translate('Sibbo takes notes and writes the summary. Everyone in the call sees:')
            : translate('Sibbo takes notes and writes the summary. Everyone watching sees:')}
        </p>
        <blockquote dir="auto">{isCall ? callAnnouncementText : translate(sibboNoticeText)}</blockquote>
        <p className={text.soft}>
          {translate('The minutes come from your Sibbo minutes.')}{' '}
          {!isCall && translate('The summary waits in Your meetings; you choose where to post it.')}
        </p>
        {/* Whoever has not allowed it is being asked. */}
        <ErrorNotice error={needsQimoConsent(add.error) ? null : add.error} />
      </div>
    </CallSheet>
  );
}
