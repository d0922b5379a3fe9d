/*
 * Draws the toolbar under which a follower's actions are gathered, from single values of the
 * follower's store. A press calls the follower, which changes the store once the room has done its
 * part, and the new value comes back to the button. Hand, microphone, chat and the request for
 * slides need a room; downloading needs permission, and full screen is left to the caller. The
 * download is made in the browser, from the bytes that were opened and the marks in the current
 * state.
 */
import {
  Download,
  Hand,
  Maximize,
  MessageCircle,
  Mic,
  MicOff,
  Minimize,
  Presentation,
  Volume2,
} from 'lucide-react';
import { type ReactNode, type Ref, type RefObject, useEffect, useRef, useState } from 'react';
import { downloadFile } from '#web/files/public/download-file.ts';
import { countText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { translate } from '#web/foundation/words.ts';
import type { Follower, Following, Slides } from './follower.ts';
import style from './viewer-dock.module.css';

type ViewerDockProps = {
  follower: Follower;
  slides: Slides;
  isFull: boolean;
  onFullScreen: () => void;
};

/** What whoever follows can do. Most of it takes the room. */
export function ViewerDock({ follower, slides, isFull, onFullScreen }: ViewerDockProps) {
  // Losing the room sets `room` to null together with the other values that exist just there, so
  // these buttons go away at once and come back in their first state.
  const isInRoom = useFollowing(follower, 'room') !== null;
  const isAudioBlocked = useFollowing(follower, 'isAudioBlocked');
  const handIsUp = useFollowing(follower, 'handIsUp');
  const canSpeak = useFollowing(follower, 'canSpeak');
  const mayNowSpeak = useFollowing(follower, 'mayNowSpeak');
  const micIsOn = useFollowing(follower, 'micIsOn');
  const chatIsOpen = useFollowing(follower, 'chatIsOpen');
  const asksForSlides = useFollowing(follower, 'asksForSlides');
  // Permission comes in two ways: to this page alone through a `copy` message, or in the
  // presentation's state. Neither is reset when the room is lost, so the download stays.
  const mayDownload = useStorePart(
    follower.following,
    ({ state, mayDownload }) => mayDownload || state.copyAllowed === true,
  );
  // The follower sets this to 0 when the chat opens and keeps it there while it is open, so the
  // badge counts what came in while it was closed.
  const unread = useStorePart(follower.chat, ({ unread }) => unread);
  const { isSaving, save } = useDownload(follower, slides);
  const chatControl = useFocusAfter(chatIsOpen);
  return (
    <div role="toolbar" aria-label={translate('Presentation controls')} className={style.dock}>
      {isInRoom && isAudioBlocked && (
        <Control
          word={translate('Tap to hear')}
          label={translate('Tap to hear the presenter')}
          icon={<Volume2 />}
          className={style.pulse}
          onPress={follower.startAudio}
        />
      )}
      {isInRoom && (
        <Control
          word={handIsUp ? translate('Lower') : translate('Hand')}
          label={handIsUp ? translate('Lower hand') : translate('Raise hand')}
          icon={<Hand />}
          isOn={handIsUp}
          onPress={() => void follower.turnHand()}
        />
      )}
      {isInRoom && canSpeak && (
        <Control
          word={micIsOn ? translate('Mute') : translate('Speak')}
          label={micIsOn ? translate('Mute') : translate('Turn on my microphone')}
          icon={micIsOn ? <Mic /> : <MicOff />}
          className={classes(micIsOn && style.speaking, mayNowSpeak && style.pulse)}
          onPress={() => void follower.turnMic()}
        />
      )}
      {isInRoom && (
        <Control
          word={translate('Chat')}
          label={unread > 0 ? translate('Chat, {n} new', { n: unread }) : translate('Chat')}
          icon={<MessageCircle />}
          isOn={chatIsOpen}
          badge={unread}
          ref={chatControl}
          onPress={() => follower.openChat(!chatIsOpen)}
        />
      )}
      {isInRoom && (
        <Control
          word={asksForSlides ? translate('Asked') : translate('Slides')}
          label={
            asksForSlides
              ? translate('Asked for the marked-up slides')
              : translate('Ask for the marked-up slides')
          }
          icon={<Presentation />}
          isOn={asksForSlides}
          onPress={() => void follower.turnSlidesRequest()}
        />
      )}
      {mayDownload && (
        <Control
          word={translate('Download')}
          label={translate('Download the marked-up slides')}
          icon={<Download />}
          isBusy={isSaving}
          onPress={() => void save()}
        />
      )}
      <Control
        word={translate('Full screen')}
        label={isFull ? translate('Leave full screen') : translate('Full screen')}
        icon={isFull ? <Minimize /> : <Maximize />}
        onPress={onFullScreen}
      />
    </div>
  );
}

/**
 * Picks one field of the store, with the type that belongs to its key: `room` gives `LiveRoom |
 * null`, `handIsUp` a boolean.
 */
const useFollowing = <Key extends keyof Following>({ following }: Follower, key: Key): Following[Key] =>
  useStorePart(following, (state) => state[key]);

type ControlProps = {
  /** Under the icon. */
  word: string;
  /** Its whole name, and its tooltip. */
  label: string;
  icon: ReactNode;
  /**
   * Left out, there is no `aria-pressed`, and the button is announced as a plain one. False is
   * different: it says that this can be switched on.
   */
  isOn?: boolean;
  /**
   * Screen readers do not get this number, so it belongs in `label` too: with 3 unread lines the
   * chat button is called "Chat, 3 new". At 0 no badge is drawn.
   */
  badge?: number;
  /**
   * Also disables the button, so that a second press cannot start the same work again.
   */
  isBusy?: boolean;
  className?: string | undefined;
  ref?: Ref<HTMLButtonElement>;
  onPress: () => void;
};

function Control({
  word,
  label,
  icon,
  isOn,
  badge = 0,
  isBusy = false,
  className,
  ref,
  onPress,
}: ControlProps) {
  return (
    <PlainButton
      ref={ref}
      aria-label={label}
      title={label}
      aria-pressed={isOn}
      aria-busy={isBusy || undefined}
      disabled={isBusy}
      className={classes(style.control, className)}
      onClick={onPress}
    >
      {icon}
      <small aria-hidden="true">{word}</small>
      {badge > 0 && <i aria-hidden="true">{countText(badge)}</i>}
    </PlainButton>
  );
}

/** Whoever closes a panel with its own button goes on at the one that opened it. */
function useFocusAfter(isOpen: boolean): RefObject<HTMLButtonElement | null> {
  const control = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (!isOpen) return undefined;
    // Read now, since the button may be gone from the page by the time the cleanup runs, for
    // example when the room is lost while the chat is open. Focusing a removed button does
    // nothing.
    const { current } = control;
    // Runs when `isOpen` turns false, and when the dock goes. Whoever has moved on to another
    // control keeps the focus there.
    return () => {
      if (isFocusLost()) current?.focus();
    };
  }, [isOpen]);
  return control;
}

/**
 * Writes the marks into the slides and saves the result under the presentation's title. `isSaving`
 * lasts from the press until the file was handed over or the attempt failed.
 */
function useDownload(follower: Follower, { join, doc, bytes }: Slides) {
  const [isSaving, setSaving] = useState(false);
  const save = async () => {
    setSaving(true);
    follower.say(null);
    try {
      // The code that writes PDFs is loaded at the first press. If loading it fails, that is told
      // like a failed save.
      const { markedUpSlides } = await import('#web/files/public/pages/write-marks.ts');
      // Read from the store after the wait above, and not taken from a render, so marks that came
      // in meanwhile are in the file.
      const { state } = follower.following.get();
      const file = await markedUpSlides(bytes, doc, state, `${join.title}.pdf`);
      downloadFile(file, file.name);
    } catch {
      follower.say(translate('The slides could not be saved. Try again.'));
    }
    // Reached after a failure too, because the catch above lets nothing through; otherwise the
    // button would stay disabled.
    setSaving(false);
  };
  return { isSaving, save };
}
