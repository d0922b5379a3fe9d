/*
 * Asks before a channel call starts whom to ring. The search narrows only what is shown, while the
 * ticks are kept here by id, and onStart gets them in the order of ticking. The sheet sends
 * nothing itself: starting the call and closing the sheet are up to the caller.
 */
import { Phone } from 'lucide-react';
import { useState } from 'react';
import type { NamedPerson } from '#shared/records/people.ts';
import { MOST_IN_CALL } from '#shared/vocabulary/calls.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { CallSheet } from '../public/call-sheet.tsx';
import { PersonSearch, PersonTicks, peopleCalled } from './person-ticks.tsx';

type WhomToRingSheetProps = {
  /** The others in the channel. */
  people: readonly NamedPerson[];
  /**
   * An empty list means that the call starts and nobody is rung.
   */
  onStart: (ring: readonly string[]) => void;
  onClose: () => void;
};

export function WhomToRingSheet({ people, onStart, onClose }: WhomToRingSheetProps) {
  const [typed, setTyped] = useState('');
  const [ticked, setTicked] = useState<readonly string[]>([]);
  // Filters what is shown, not what is ticked: somebody ticked and then hidden by the search still
  // counts in n and is still rung.
  const found = peopleCalled(people, typed);
  const n = ticked.length;
  // The caller takes a place too.
  const isTooMany = n > MOST_IN_CALL - 1;
  // The hint counts the caller in, whom people leaves out: 12 others make a channel of 13.
  return (
    <CallSheet
      title={translate('Who do you want to call?')}
      onClose={onClose}
      full
      top={
        <>
          <PersonSearch typed={typed} onType={setTyped} />
          <p className={fields.hint}>
            {translate(
              'This channel has {n} people. Tick the ones to ring; everyone else can still join from the call card.',
              { n: people.length + 1 },
            )}
          </p>
          {isTooMany && (
            <Notice kind="error">{translate('A call holds up to {n} people.', { n: MOST_IN_CALL })}</Notice>
          )}
        </>
      }
      footer={
        <>
          <Button icon={<Phone />} disabled={n === 0 || isTooMany} onClick={() => onStart(ticked)}>
            {n > 0 ? translate('Ring {n}', { n }) : translate('Ring')}
          </Button>
          <Button variant="ghost" onClick={() => onStart([])}>
            {translate('Start without ringing')}
          </Button>
        </>
      }
    >
      {found.length === 0 ? (
        <p className={fields.hint}>{translate('Nothing called that.')}</p>
      ) : (
        <PersonTicks
          label={translate('People in this channel')}
          people={found}
          ticked={ticked}
          onTick={setTicked}
        />
      )}
    </CallSheet>
  );
}
