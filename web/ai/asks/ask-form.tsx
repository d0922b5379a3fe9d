/*
 * Shows the box for the person's words, with the button that sends them. The text lives in the
 * `unsent` store, not in this form, so the dialog can fill or clear it and it is not lost with the
 * form. Enter and the button both go through `send`, which decides whether anything is passed on.
 * The label and the example follow from where the dialog was opened and how far the talk is.
 */
import { Sparkles } from 'lucide-react';
import type { RefObject } from 'react';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import text from '#web/foundation/look/text.module.css';
import { type Store, useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './ask.module.css';
import type { AskPlace } from './ask-session.ts';
import { askTicketCount } from './phrases.ts';

/**
 * The session cuts the words in its history at the same length, so what fits in the box is
 * remembered whole.
 */
const LONGEST = 500;

type AskFormProps = {
  box: RefObject<HTMLTextAreaElement | null>;
  unsent: Store<{ text: string }>;
  place: AskPlace;
  /** The talk has begun. */
  hasAnswer: boolean;
  /**
   * An answer is on hand at this moment. After "Ask something else" this is false while
   * `hasAnswer` stays true, so the label speaks of going on but the example is one to start with.
   */
  hasAnswerNow: boolean;
  busy: boolean;
  /** Tickets are being changed: what was said before comes first. */
  isChanging: boolean;
  onAsk: (instruction: string) => void;
  onStartOver: () => void;
};

export function AskForm({ box, unsent, place, busy, isChanging, onAsk, onStartOver, ...talk }: AskFormProps) {
  const { text: written } = useStore(unsent);
  // Checks again what disables the button, because Enter in the box comes here without it. The
  // words go on untrimmed; the session trims them.
  const send = () => {
    if (!busy && !isChanging && written.trim() !== '') onAsk(written);
  };
  return (
    <form
      className={style.form}
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
    >
      <VoiceTextField
        ref={box}
        autoFocus
        rows={2}
        maxLength={LONGEST}
        dir="auto"
        label={labelFor(place, talk.hasAnswer)}
        placeholder={exampleFor(place, talk.hasAnswerNow)}
        value={written}
        onChange={(next) => unsent.set({ text: next })}
        onKeyDown={(event) => {
          // Shift with Enter makes a new line. While an input method is composing, Enter confirms
          // the characters and must not send half a sentence.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          send();
        }}
      />
      <div className={style.buttons}>
        <Button type="submit" icon={<Sparkles />} busy={busy} disabled={isChanging || written.trim() === ''}>
          {translate('Ask')}
        </Button>
        {talk.hasAnswer && (
          <button type="button" className={text.link} onClick={onStartOver}>
            {translate('Start over')}
          </button>
        )}
      </div>
    </form>
  );
}

/**
 * The order matters: a talk that has begun comes before the ticket, the ticket before picked ones,
 * and the inbox is what remains.
 */
function labelFor({ ticket, picked }: AskPlace, hasAnswer: boolean): string {
  if (hasAnswer) return translate('Change something, or ask something else');
  if (ticket) return translate('What should happen to this ticket?');
  if (picked.length > 0) {
    return translate('What should happen to these {what}?', { what: askTicketCount(picked.length) });
  }
  return translate('What do you want to do with your tickets?');
}

/**
 * Is given `hasAnswerNow`, so it goes back to a starting example once the answer is cleared.
 */
function exampleFor({ ticket, picked }: AskPlace, hasAnswer: boolean): string {
  if (hasAnswer) return translate('For example: only those from this week, or give them to Maya instead');
  if (ticket) {
    return translate(
      'For example: give it to Maya and snooze it until Monday, or reply that the forms arrived',
    );
  }
  if (picked.length > 0) return translate('For example: give them to Maya, or snooze them until Monday');
  return translate(
    'For example: sort out my inbox, give the billing emails to Maya, or how many need my reply?',
  );
}
