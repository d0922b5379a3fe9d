/*
 * Shows one notification as a card that closes itself after a while, with buttons for its actions
 * and a box for a quick reply. The card moves from idle to reply, sending and sent, and falls back
 * to reply when sending fails. Pointing at it, leaving the idle state or having begun a text
 * pauses the countdown. The text lives in the card and not in the box, so it outlasts the box and
 * can be handed to keepAnswer when the card goes.
 */
import { Check, Send, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PopupPrefs } from '#shared/records/popups.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { keepAnswer } from './keep-answer.ts';
import type { PopupActions } from './popup-actions.ts';
import style from './popup-cards.module.css';
import { type PopupEntry, popupStore } from './popup-store.ts';
import { type PopupButton, popupButtons, popupKindIcons, popupLine, popupWhoName } from './popup-texts.ts';
import { useCountdown } from './use-countdown.ts';

/**
 * Draws the picture of a known sender. Without it, or for a card without a sender, the plain
 * Avatar is used, seeded by the membership or else by the name.
 */
export type PopupAvatar = (who: { membershipId: string; name: string }, size: number) => ReactNode;

type Props = { entry: PopupEntry; prefs: PopupPrefs; actions: PopupActions; avatar?: PopupAvatar };

const AVATAR = 46;
/**
 * The limit of the input, counted in UTF-16 units, so many emoji take two or more.
 */
const MOST_CHARACTERS = 4000;
const SENT_MS = 1200;
/** Round the close button, of radius 14. */
const popupRingLength = 88;

export function PopupCardView({ entry, prefs, actions, avatar }: Props) {
  const { card, at } = entry;
  const { notificationId: id, who, subject } = card;
  const [state, setState] = useState<'idle' | 'reply' | 'sending' | 'sent'>('idle');
  const [written, setWritten] = useState('');
  const [isPointed, setIsPointed] = useState(false);
  const close = () => actions.close(card);
  const isBegun = written.trim() !== '';
  // A begun text pauses the card even after the box is folded away, so it does not close over an
  // unsent answer.
  const isPaused = isPointed || state !== 'idle' || isBegun;
  // The share of the time that has passed also drives the ring: at 0.25 the dash offset is 88 ×
  // 0.25 = 22, so a quarter of the ring is gone.
  const passed = useCountdown(prefs.staySec * 1000, isPaused, close);

  // Changes the state and tells the store whether to hold the card. Going back to idle with “Hel”
  // written still holds it; with only spaces it is let go.
  const change = (next: typeof state) => {
    setState(next);
    popupStore.hold(id, next !== 'idle' || isBegun);
  };
  const press = ({ does }: PopupButton) => {
    // Reply only opens the box. Every other button names the action to call, and its answer can be
    // ignored because the actions report their own failures.
    if (does === 'reply') change('reply');
    else void actions[does](card);
  };
  // Tells send, which may finish after the card has gone, whether there is still a box to return
  // to.
  const isThere = useRef(true);
  // An effect event sees the latest state and text, though the effect below runs only once; a
  // plain closure would see the empty text of the first render.
  const keepWords = useEffectEvent(() => {
    // What is on its way is kept only once it has failed.
    if (state !== 'sending') keepAnswer(card, written);
  });
  useEffect(() => {
    // Set again here because React's Strict Mode runs the cleanup and then the effect once more in
    // development; without this the card would count as gone.
    isThere.current = true;
    return () => {
      isThere.current = false;
      keepWords();
    };
  }, []);
  // Sends the text and keeps it until the answer is known. On success it is emptied before the
  // card closes, so the cleanup finds nothing to keep. On failure it returns to the box, or goes
  // to keepAnswer if the card has gone meanwhile.
  const send = async () => {
    // Sets the state directly: the store already holds the card since the box was opened.
    setState('sending');
    if (await actions.reply(card, written)) {
      setWritten('');
      setState('sent');
      // Leaves the word “Sent” up for 1.2 seconds before the card closes.
      setTimeout(close, SENT_MS);
    } else if (isThere.current) setState('reply');
    else keepAnswer(card, written);
  };
  const openWhenIdle = () => {
    // While a reply is being written or sent, a click on the words must not open the page and
    // close the card.
    if (state === 'idle') void actions.open(card);
  };
  const closeOnEscape = (event: KeyboardEvent) => {
    // Listens on the whole card, so Escape works from any of its buttons, but only when idle; in
    // the box, Escape goes back instead.
    if (event.key === 'Escape' && state === 'idle') close();
  };

  const name = popupWhoName(card);
  const line = popupLine(card);
  const KindIcon = popupKindIcons[card.kind];
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape works from each of its buttons
    <div
      role="group"
      aria-label={`${name}. ${line}`}
      className={classes(style.card, prefs.size === 'roomy' && style.roomy)}
      onPointerEnter={() => setIsPointed(true)}
      onPointerLeave={() => setIsPointed(false)}
      onKeyDown={closeOnEscape}
    >
      <span className={style.avatar}>
        {who && avatar ? (
          avatar(who, AVATAR)
        ) : (
          <Avatar name={name} seed={who?.membershipId ?? name} size={AVATAR} />
        )}
        <i>
          <KindIcon />
        </i>
      </span>
      <div className={style.body}>
        <button type="button" className={style.words} onClick={openWhenIdle}>
          <span className={style.head}>
            <b className={text.clip} dir="auto" title={name}>
              {name}
            </b>
            <time>{shortTimeText(new Date(at))}</time>
          </span>
          <span className={classes(text.clip, style.line)}>{line}</span>
          {subject && (
            <span className={classes(text.clip, style.subject)} dir="auto">
              {subject}
            </span>
          )}
          {card.text && (
            <span className={style.text} dir="auto">
              {card.text}
            </span>
          )}
        </button>
        {state === 'idle' && (
          <div className={style.buttons}>
            {popupButtons(card).map((button, place) => (
              <Button
                key={button.does}
                size="sm"
                variant={place === 0 ? 'primary' : 'secondary'}
                onClick={() => press(button)}
              >
                {translate(button.label)}
              </Button>
            ))}
          </div>
        )}
        {(state === 'reply' || state === 'sending') && (
          <ReplyBox
            written={written}
            onWrite={setWritten}
            isSending={state === 'sending'}
            onSend={send}
            onBack={() => change('idle')}
          />
        )}
        {state === 'sent' && (
          <p role="status" className={style.sent}>
            <Check />
            {translate('Sent')}
          </p>
        )}
      </div>
      <span className={style.close}>
        {prefs.staySec > 0 && !isPaused && (
          <svg viewBox="0 0 34 34" aria-hidden="true">
            <circle
              cx="17"
              cy="17"
              r="14"
              strokeDasharray={popupRingLength}
              strokeDashoffset={popupRingLength * passed}
            />
          </svg>
        )}
        <IconButton size="sm" label={translate('Close')} icon={<X />} onClick={close} />
      </span>
    </div>
  );
}

type ReplyBoxProps = {
  /** Stays with the card while the box is folded away. */
  written: string;
  onWrite: (text: string) => void;
  isSending: boolean;
  onSend: () => Promise<void>;
  onBack: () => void;
};

/**
 * Holds no text of its own: each keystroke goes up through onWrite. Folding the box away and
 * opening it again therefore shows the same words.
 */
function ReplyBox({ written, onWrite, isSending, onSend, onBack }: ReplyBoxProps) {
  const field = useRef<HTMLInputElement>(null);
  // A field that was disabled has lost the focus.
  useEffect(() => {
    // Also runs when the box first appears, so the person can type at once.
    if (!isSending) field.current?.focus();
  }, [isSending]);
  // Guards the Enter key as well as the button, so blank text or a second press during sending
  // does nothing.
  const canSend = written.trim() !== '' && !isSending;
  const send = () => void (canSend && onSend());
  const hearKey = (event: KeyboardEvent) => {
    // An Enter that confirms a word in an input method, as for Japanese, belongs to the
    // composition and must not send.
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) {
      event.preventDefault();
      send();
    }
    if (event.key === 'Escape') {
      // The card stays.
      event.stopPropagation();
      onBack();
    }
  };
  return (
    <div className={style.reply}>
      <div>
        <input
          ref={field}
          value={written}
          maxLength={MOST_CHARACTERS}
          disabled={isSending}
          dir="auto"
          autoComplete="off"
          aria-label={translate('Write a reply')}
          placeholder={translate('Write a reply')}
          onChange={({ target }) => onWrite(target.value)}
          onKeyDown={hearKey}
        />
        <Button
          size="sm"
          disabled={!canSend}
          busy={isSending}
          icon={<Send />}
          onClick={send}
          aria-label={translate('Send')}
        />
      </div>
      <small>{translate('Enter sends · Esc goes back')}</small>
    </div>
  );
}
