/*
 * Lists the sums from the meeting and offers to put a wrong number right in the summary. How an
 * entry looks follows from `numberFixState`, which compares the check with the current body, so
 * nothing about a fix is remembered here. Pressing the button only calls `onFix`; once the parent
 * passes in the changed body, the entry moves on by itself.
 */
import { CircleCheck } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import type { NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { CountedTitle, FoldList } from './lists.tsx';
import style from './summary.module.css';
import { numberFixState } from './summary-texts.ts';

type NumberChecksProps = {
  numbers: readonly NumberCheck[];
  body: SummaryBody;
  /**
   * Without it a number that could be fixed shows the plain note in place of the button.
   */
  canFix: boolean;
  busy: boolean;
  onFix: (check: NumberCheck) => void;
  /** Leads to where it came up. */
  see: (index: number, said: string) => ReactNode;
};

/** Sums that people said, as they really come out. */
export function NumberChecks({ numbers, body, canFix, busy, onFix, see }: NumberChecksProps) {
  const id = useId();
  if (numbers.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={numbers.length}>
        {translate('Number check')}
      </CountedTitle>
      <FoldList labelledBy={id}>
        {numbers.map((check, index) => {
          const { said, working, answer } = check;
          // Say somebody said 1,200 and the answer is 1,250. While the body has 1,200 standing by
          // itself, the state is `fixable`; with only 1,250 in it, `used`; with neither, `absent`.
          // A check that was ok is `right` whatever the body says.
          const state = numberFixState(check, body);
          return (
            // oxlint-disable-next-line react/no-array-index-key -- the same sum may have been said twice
            <li key={index}>
              {state === 'right' ? (
                <>
                  <CircleCheck className={style.right} />
                  <span>{translate('Checked: {said}.', { said })}</span>
                </>
              ) : (
                <div className={style.wrong}>
                  <p>{translate('Said: {said}', { said })}</p>
                  <p>
                    <b>
                      {working
                        ? translate('Correct: {answer} ({working})', { answer, working })
                        : translate('Correct: {answer}', { answer })}
                    </b>
                  </p>
                  {state === 'fixable' && canFix ? (
                    <Button size="sm" variant="secondary" disabled={busy} onClick={() => onFix(check)}>
                      {translate('Sibbo worked this out exactly. Tap to use {answer} in the summary.', {
                        answer,
                      })}
                    </Button>
                  ) : (
                    <p className={text.muted}>
                      {state === 'used'
                        ? translate('The summary now says {answer}.', { answer })
                        : translate('Sibbo worked this out exactly.')}
                    </p>
                  )}
                </div>
              )}
              {see(index, said)}
            </li>
          );
        })}
      </FoldList>
    </section>
  );
}
