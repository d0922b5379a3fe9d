/*
 * Shows over a text box whether the selected word is among one's own or the team's Voice words,
 * and opens a dialog to add or change it. The selected word goes down from Chip to KnownOrNot,
 * which looks it up and hands back what the dialog should start with. Chip keeps that in its state
 * and shows the dialog in place of the chip until it is closed. Nothing appears while dictation is
 * off or the words have not loaded.
 */
import { BookA } from 'lucide-react';
import { type RefObject, useState } from 'react';
import { sameWord } from '#shared/texts/whole-words.ts';
import { keepFocusProps } from '../compose/keep-focus.ts';
import { useCan } from '../me.tsx';
import { onDemand } from '../on-demand.tsx';
import { Button } from '../ui/button.tsx';
import { translate } from '../words.ts';
import style from './dictation.module.css';
import { useDictationOn, useVoiceWords } from './queries.ts';
import { type SelectedWord, useSelectedWord, voiceChipMark } from './use-selected-word.ts';
import type { VoiceWordStart } from './voice-word-dialog.tsx';

const VoiceWordDialog = onDemand(async () => (await import('./voice-word-dialog.tsx')).VoiceWordDialog);

/**
 * `fixIn` is set only for a word that is not in a list yet. Changing a known one leaves the text
 * box out of it.
 */
type Opened = { start: VoiceWordStart; fixIn?: SelectedWord };

/** Over a text box: whether Voice knows the selected word, and the way to teach it. */
export function AddToVoiceChip({ box }: { box: RefObject<HTMLTextAreaElement | null> }) {
  // Chip is a component of its own so that its hooks run only where dictation is on; hooks cannot
  // be called conditionally.
  return useDictationOn() ? <Chip box={box} /> : null;
}

function Chip({ box }: { box: RefObject<HTMLTextAreaElement | null> }) {
  const selected = useSelectedWord(box);
  const [opened, setOpened] = useState<Opened | null>(null);
  // Asked before `selected`, so that the dialog stays open when the selection in the text box is
  // gone.
  if (opened) return <VoiceWordDialog {...opened} onClose={() => setOpened(null)} />;
  return selected && <KnownOrNot selected={selected} open={setOpened} />;
}

function KnownOrNot({ selected, open }: { selected: SelectedWord; open: (opened: Opened) => void }) {
  const { word } = selected;
  const manages = useCan()('varno.manage');
  const words = useVoiceWords().data;
  // Until the lists are here, a known word would look new and be offered for adding.
  if (!words) return null;
  const mine = words.mine.find(({ text }) => sameWord(text, word));
  const teams = words.team.find(({ text }) => sameWord(text, word));
  // One's own entry wins: a word in both lists counts as mine, and Change opens that one. Where
  // neither has it, `scope` says team but is not used.
  const known = mine ?? teams;
  const scope = mine ? 'mine' : 'team';
  // Everybody may change their own words, but a team's word only with `varno.manage`; others just
  // read that it is there. For a new word the selected text goes into `soundsLike` and `text`
  // starts empty, as the selection is taken for what was heard, not for the right spelling.
  return (
    <div className={style.chipPlace}>
      <div {...voiceChipMark} role="group" aria-label={translate('Voice words')} className={style.chip}>
        <BookA />
        <span>{known ? <InList word={word} isMine={Boolean(mine)} /> : <NotYet word={word} />}</span>
        {known && (mine || manages) && (
          <Button
            {...keepFocusProps}
            variant="ghost"
            size="sm"
            onClick={() => open({ start: { ...known, scope } })}
          >
            {translate('Change')}
          </Button>
        )}
        {!known && (
          <Button
            {...keepFocusProps}
            variant="ghost"
            size="sm"
            onClick={() => open({ start: { text: '', soundsLike: word, scope: 'mine' }, fixIn: selected })}
          >
            {translate('Add…')}
          </Button>
        )}
      </div>
    </div>
  );
}

/** The word stands in bold within its sentence, wherever a language puts it. */
function withBold(sentence: string, word: string) {
  // “Add “{word}” to Voice” splits into what stands before and after the word. A translation needs
  // the placeholder exactly once: without it the word lands at the end, and text after a second
  // one is dropped.
  const [before, after] = sentence.split('{word}');
  return (
    <>
      {before}
      <b dir="auto">{word}</b>
      {after}
    </>
  );
}

/**
 * The sentences are translated without a value for the word, because withBold looks for the
 * placeholder itself.
 */
const InList = ({ word, isMine }: { word: string; isMine: boolean }) =>
  withBold(
    isMine
      ? translate('“{word}” is in your Voice words')
      : translate('“{word}” is in the team’s Voice words'),
    word,
  );

const NotYet = ({ word }: { word: string }) => withBold(translate('Add “{word}” to Voice'), word);
