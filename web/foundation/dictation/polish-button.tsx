/*
 * Shows one button for a text, or none: polish it, or undo its last polish. Which one follows from
 * comparing the text with the result of the last polish, kept in a store that belongs to the
 * text's place. The dialog fills that store once the polished words are in the box, and undoing
 * puts the earlier text back and empties it.
 */
import { Undo2, WandSparkles } from 'lucide-react';
import { useState } from 'react';
import { editBox } from '../compose/edit-box.ts';
import { keepFocusProps } from '../compose/keep-focus.ts';
import { onDemand } from '../on-demand.tsx';
import { useStore, useStorePart } from '../store.ts';
import { IconButton } from '../ui/button.tsx';
import { translate } from '../words.ts';
import { type PolishAs, usePolishSettings } from './queries.ts';
import { lastPolishOf, type WrittenText } from './written-text.ts';

/**
 * The dynamic import lets the dialog's code load apart from the button's.
 */
const PolishDialog = onDemand(async () => (await import('./polish-dialog.tsx')).PolishDialog);

/** Tidies what stands in a box, and gives the person's own words back. Nothing where Halvo Qimo does not polish. */
export function PolishButton({ text, as }: { text: WrittenText; as: PolishAs }) {
  const settings = usePolishSettings().data;
  const polish = lastPolishOf(text.place);
  const last = useStore(polish);
  const [isOpen, setOpen] = useState(false);
  const offer = useStorePart(text.store, ({ text: written }) => {
    // Undo is offered only while the text is exactly the polished one. After 'Hello.', typing one
    // more letter turns the offer into 'polish', and deleting that letter brings 'undo' back.
    if (written === last?.after) return 'undo';
    return written.trim() === '' ? 'nothing' : 'polish';
  });
  // This stands after all the hooks, because React needs the same ones in every render. It also
  // holds while the settings are loading.
  if (!settings?.available) return null;

  function undo() {
    const { before } = last ?? {};
    const box = text.box.current;
    if (before === undefined || !box) return;
    // The store is emptied only if the edit went through; otherwise undo stays on offer.
    if (editBox(box, () => ({ text: before, start: before.length, end: before.length }))) polish.set(null);
  }
  return (
    <>
      {offer === 'undo' && (
        <IconButton
          {...keepFocusProps}
          size="sm"
          label={translate('Undo polish: back to your own words')}
          title={translate('Undo polish')}
          icon={<Undo2 className="icon-flip" />}
          onClick={undo}
        />
      )}
      {offer === 'polish' && (
        <IconButton
          {...keepFocusProps}
          size="sm"
          label={translate('Polish: tidy the grammar and layout')}
          title={translate('Polish')}
          icon={<WandSparkles />}
          aria-haspopup="dialog"
          onClick={() => setOpen(true)}
        />
      )}
      {isOpen && (
        <PolishDialog
          {...{ text, as, tone: settings.tone, onPolished: polish.set, onClose: () => setOpen(false) }}
        />
      )}
    </>
  );
}
