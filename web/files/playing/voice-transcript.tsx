/*
 * Offers a voice note's words in writing, translated if the answer holds a translation. A chip
 * asks for the transcript in the current language; when the answer comes, a panel replaces the
 * chip until it is hidden. The answer outlives the hiding, so the chip can bring it back without
 * asking again.
 */
import { Languages, ScrollText } from 'lucide-react';
import { useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { useDictationOn } from '#web/foundation/dictation/queries.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { currentLanguage, translate } from '#web/foundation/words.ts';
import { askForTranscript } from '../queries.ts';
import style from './voice-note.module.css';

/** Under a voice note: what was said, in writing. Only where people can dictate. */
export function VoiceTranscript({ file }: { file: FileInfo }) {
  // Transcript is a component of its own so that its state and request hooks exist only while
  // dictation is on.
  return useDictationOn() ? <Transcript file={file} /> : null;
}

function Transcript({ file }: { file: FileInfo }) {
  const [isShown, setShown] = useState(false);
  const [showsOriginal, setShowsOriginal] = useState(false);
  const writing = useAction(
    () => askForTranscript(file.id, currentLanguage()),
    () => setShown(true),
  );
  const { data, isPending } = writing;
  if (data && isShown) {
    // A translation is shown first, and the link switches between it and the original. Without a
    // translation the original shows, or a notice if it is empty.
    const { translated } = data;
    return (
      <div className={style.transcript}>
        <p dir="auto">
          {translated && !showsOriginal ? translated.text : data.text || translate('No words were heard.')}
        </p>
        {translated && (
          <button type="button" className={text.link} onClick={() => setShowsOriginal(!showsOriginal)}>
            {showsOriginal ? translate('Show translation') : translate('Show original')}
          </button>
        )}
        <button type="button" className={text.link} onClick={() => setShown(false)}>
          {translate('Hide')}
        </button>
      </div>
    );
  }
  // An unrecorded spoken language does not count as foreign. A note spoken in 'de' offers
  // Translate to a reader of 'en', and Transcript to a reader of 'de'.
  const isForeign = file.spoken !== undefined && file.spoken !== currentLanguage();
  // A press shows an answer already at hand; if its text is empty, it asks again.
  return (
    <PlainButton
      className={controls.chip}
      disabled={isPending}
      onClick={() => (data?.text ? setShown(true) : writing.mutate())}
    >
      {isPending ? <Spinner /> : isForeign ? <Languages /> : <ScrollText />}
      {isPending && translate('Writing it out…')}
      {!isPending && (isForeign ? translate('Translate') : translate('Transcript'))}
    </PlainButton>
  );
}
