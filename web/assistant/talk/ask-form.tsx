/*
 * Takes a question from a text box or from a row of chips and hands it to `onAsk`, cut free of
 * outer blanks. It keeps no text itself: the words come from a store and each change goes back
 * through `onWrite`, so emptying the box is left to the owner. Its one state is whether the box is
 * for figures, which changes the label, the hint, the button and the kind of question sent. The
 * submit button and the Enter key both end in `send`, while a chip may ask directly.
 */
import { type ReactNode, type RefObject, useState } from 'react';
import { sibboAgentLimits as limits, type SimpleAsk } from '#shared/vocabulary/sibbo.ts';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import text from '#web/foundation/look/text.module.css';
import { type Readable, useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './talk.module.css';
import { askTurnText, quickAskLabels } from './turns.ts';

/**
 * The chips stand in this order. Only 'numbers' can be pressed without asking at once.
 */
const quickAsks = ['ideas', 'day', 'numbers'] as const;

type AskFormProps = {
  /** Its text, which draws nothing else. */
  written: Readable<{ text: string }>;
  onWrite: (text: string) => void;
  /** The chat in which one asks. */
  chat: string;
  placeholder: string;
  box: RefObject<HTMLTextAreaElement | null>;
  busy: boolean;
  onAsk: (question: { ask: SimpleAsk; words: string; shown: string; typed: boolean }) => void;
  onRecording: (isRecording: boolean) => void;
  /** What else stands beside its button, and among its chips. */
  beside?: ReactNode;
  chips?: ReactNode;
  chipsFirst?: boolean;
};

/** Where one asks: in words of one's own, with figures to be checked, or with one press. */
export function AskForm({ chat, box, busy, onWrite, onAsk, onRecording, ...more }: AskFormProps) {
  const { text: written } = useStore(more.written);
  /** The chat in which figures are to be checked: another one begins with words. */
  const [figuresIn, setFiguresIn] = useState<string | null>(null);
  // Comparing with the current chat ends the figures mode by itself when the chat changes: set in
  // chat a, it is off as soon as `chat` is b, with no effect to reset it.
  const hasFigures = figuresIn === chat;
  const setFigures = (isOn: boolean) => setFiguresIn(isOn ? chat : null);
  // Waits for the next frame, so that the box is focused after the change of mode has been drawn
  // and the pressed button may be gone.
  const focusBox = () => requestAnimationFrame(() => box.current?.focus());
  const words = written.trim();
  // Each question ends the figures mode. `typed` is false for a chip pressed over an empty box,
  // which tells the session that there are no words to give back.
  const ask = (kind: SimpleAsk) => {
    setFigures(false);
    onAsk({ ask: kind, words, shown: askTurnText(kind, words), typed: words !== '' });
  };
  // Enter calls this without going through the button, so the checks for busy and for empty words
  // have to stand here too.
  const send = () => {
    if (!busy && words !== '') ask(hasFigures ? 'numbers' : 'chat');
  };
  const example = translate('e.g. 3 jobs at $450 plus 5% GST');
  const form = (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
    >
      <VoiceTextField
        ref={box}
        rows={2}
        dir="auto"
        maxLength={limits.words}
        label={hasFigures ? translate('Type your figures') : translate('Ask Sibbo anything')}
        hint={hasFigures ? example : undefined}
        placeholder={hasFigures ? example : more.placeholder}
        value={written}
        onChange={onWrite}
        onKeyDown={(event) => {
          // Shift and Enter make a new line. An Enter during composition only confirms characters,
          // as in Japanese input, and must not send half a question.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          send();
        }}
        onRecording={onRecording}
        beside={
          <>
            <Button type="submit" size="sm" busy={busy} disabled={words === ''}>
              {hasFigures ? translate('Check') : translate('Ask')}
            </Button>
            {!hasFigures && more.beside}
            {hasFigures && (
              <button
                type="button"
                className={text.link}
                onClick={() => {
                  // What was typed stays in the box and is an ordinary question again.
                  setFigures(false);
                  focusBox();
                }}
              >
                {translate('Cancel')}
              </button>
            )}
          </>
        }
      />
    </form>
  );
  const chips = (
    <div role="group" aria-label={translate('Quick asks')} className={style.chips}>
      {quickAsks.map((kind) => (
        <Button
          key={kind}
          size="sm"
          variant="secondary"
          disabled={busy}
          aria-pressed={kind === 'numbers' ? hasFigures : undefined}
          onClick={() => {
            // With "3 x 4 = 12" in the box, the figures chip sends it to be checked straight away.
            // With an empty box it only switches the mode and waits for figures. The other chips
            // ask in both cases, along with any words that are there.
            if (kind !== 'numbers' || words !== '') {
              ask(kind);
              return;
            }
            setFigures(true);
            focusBox();
          }}
        >
          {translate(quickAskLabels[kind])}
        </Button>
      ))}
      {more.chips}
    </div>
  );
  return more.chipsFirst ? (
    <>
      {chips}
      {form}
    </>
  ) : (
    <>
      {form}
      {chips}
    </>
  );
}
