/*
 * Offers one button whose meaning follows the state of the talk: a pill that opens the notes while
 * `sibbo` is set, otherwise a button that opens the sheet for adding it. Without a target nothing
 * is shown.
 */
import { Bot } from 'lucide-react';
import { useState } from 'react';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AddSibboSheet, SibboNotesSheet } from '#web/meetings/public/listening-sheets.tsx';
import { SibboNotesPill } from '#web/meetings/public/notes-pill.tsx';
import type { PresentedSibbo } from '../audience/use-sibbo.ts';
import type { PresenterSession } from './presenter-session.ts';

type SibboButtonProps = PresentedSibbo & { session: PresenterSession };

/** Adds Sibbo, or opens its notes while it is there. */
export function SibboButton({ session, target, sibbo, canAdd }: SibboButtonProps) {
  const hasLive = useStorePart(session.store, ({ presentation }) => Boolean(presentation?.live));
  // One flag serves both sheets, and `close` resets it for either. While it is true, a change of
  // `sibbo` swaps one sheet for the other.
  const [isOpen, setOpen] = useState(false);
  if (!target) return null;
  // What was open is another one once Sibbo has come or gone.
  const close = () => setOpen(false);
  // Comes before the check below, so the notes stay within reach even when adding is not allowed
  // or the presentation is not live.
  if (sibbo) {
    return (
      <>
        <SibboNotesPill onClick={() => setOpen(true)} />
        {isOpen && <SibboNotesSheet sibbo={sibbo} target={target} onClose={close} />}
      </>
    );
  }
  if (!canAdd || !hasLive) return null;
  return (
    <>
      <Button
        variant="secondary"
        icon={<Bot />}
        title={translate('Takes notes. Everyone is told.')}
        onClick={() => setOpen(true)}
      >
        {translate('Add Sibbo')}
      </Button>
      {isOpen && <AddSibboSheet target={target} onDone={close} />}
    </>
  );
}
