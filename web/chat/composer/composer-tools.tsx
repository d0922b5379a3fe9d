/*
 * Lays out the row of buttons under the composer's text and moves those that do not fit into a
 * "More tools" group. The width of the row and the number of fixed buttons decide how many move;
 * each movable button is built once and rendered either in the row or in the group. The buttons
 * act on the box in `written` or call back to the composer, so the only state held here is whether
 * the group is open.
 */
import { AtSign, CircleAlert, Ellipsis, Type } from 'lucide-react';
import { type MouseEvent, type ReactNode, useRef, useState } from 'react';
import type { ChatGif, GifSetup } from '#shared/records/chat.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import compose from '#web/foundation/compose/compose-box.module.css';
import { editBox, insertInBox } from '#web/foundation/compose/edit-box.ts';
import { EmojiButton } from '#web/foundation/compose/emoji-button.tsx';
import type { EmojiPickerProps } from '#web/foundation/compose/emoji-picker.tsx';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { rememberEmoji } from '#web/foundation/compose/recent-emoji.ts';
import { insertAtSelection } from '#web/foundation/compose/text-tools.ts';
import type { VoiceNotes } from '#web/foundation/compose/use-voice-notes.tsx';
import { DictateButton } from '#web/foundation/dictation/dictate-button.tsx';
import { PolishButton } from '#web/foundation/dictation/polish-button.tsx';
import { useDictationOn, usePolishSettings } from '#web/foundation/dictation/queries.ts';
import { canRecord } from '#web/foundation/dictation/record-sound.ts';
import type { HeardText, WrittenText } from '#web/foundation/dictation/written-text.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { registerGifShare } from '../gifs/gif-service.ts';
import { useGifService } from '../gifs/queries.ts';
import style from './chat-composer.module.css';
import { useToolOverflow } from './use-tool-overflow.ts';

/** In a narrow box they move under "More tools", the first one first. */
const composerTools = ['format', 'mention', 'urgent', 'emoji', 'voice'] as const;
/**
 * Derived from the list, so a name added there must also get an entry in `buttons`, or the types
 * do not match.
 */
type Tool = (typeof composerTools)[number];

type ComposerToolsProps = {
  written: WrittenText;
  /** What dictation wrote last. */
  heard: HeardText;
  uploads: Uploads;
  formats: { isOn: boolean; toggle: () => void };
  urgent: { isOn: boolean; toggle: () => void };
  /** Records a voice note, where the browser can. */
  voice: Pick<VoiceNotes, 'button' | 'isStarting'>;
  /** Sends a GIF at once. */
  onGif: (gif: ChatGif) => Promise<void>;
  /** The buttons at the end, and how many there are. */
  sending: ReactNode;
  /**
   * Must match what `sending` renders, since the row cannot count the buttons inside a node. The
   * number goes into the sum of fixed buttons.
   */
  sendingButtons: number;
};

export function ComposerTools({
  written,
  heard,
  uploads,
  formats,
  urgent,
  voice,
  onGif,
  sending,
  sendingButtons,
}: ComposerToolsProps) {
  const { box } = written;
  const gifService = useGifService();
  const speaks = useDictationOn() && canRecord();
  // It has its place also while there is nothing to polish yet: no tool goes at the first letter.
  const polishes = usePolishSettings().data?.available ?? false;
  // Lets `useToolOverflow` look at the row itself; the opened group lies outside of it.
  const row = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  // Without a button for voice notes there is nothing to move, and an entry for it would count as
  // a tool that takes up room.
  const movable = composerTools.filter((tool) => tool !== 'voice' || Boolean(voice.button));
  // The 1 stands for the attach button, which never moves; dictation, polishing and the sending
  // buttons are added to it. If the hook answers 2, "format" and "mention" move and the rest stays
  // in the row.
  const moved = movable.slice(
    0,
    useToolOverflow(row, 1 + Number(speaks) + Number(polishes) + sendingButtons, movable.length),
  );
  // Set while rendering, which React allows for a component's own state; the check of `isOpen`
  // keeps it from repeating. Without it the group would still count as open once the row gets
  // narrow again, and appear unasked.
  if (moved.length === 0 && isOpen) setOpen(false);

  // The keys are needed in the group, where the buttons are rendered as an array.
  const buttons: Record<Tool, ReactNode> = {
    format: (
      <IconButton
        key="format"
        {...keepFocusProps}
        size="sm"
        label={translate('Formatting')}
        icon={<Type />}
        aria-pressed={formats.isOn}
        onClick={formats.toggle}
      />
    ),
    mention: (
      <IconButton
        key="mention"
        {...keepFocusProps}
        size="sm"
        label={translate('Mention someone')}
        icon={<AtSign />}
        onClick={() => box.current && beginMention(box.current)}
      />
    ),
    urgent: (
      <IconButton
        key="urgent"
        {...keepFocusProps}
        size="sm"
        label={translate('Mark as urgent')}
        title={
          urgent.isOn
            ? translate('Urgent: it comes through quiet hours and Focus. Press again for a normal message.')
            : translate('Mark as urgent')
        }
        icon={<CircleAlert />}
        aria-pressed={urgent.isOn}
        onClick={urgent.toggle}
      />
    ),
    emoji: (
      <EmojiButton
        key="emoji"
        size="sm"
        {...withGifs(gifService, onGif)}
        onPick={(emoji) => {
          // Remembered even when the box is not there to take the emoji.
          rememberEmoji(emoji);
          if (box.current) insertInBox(box.current, emoji);
        }}
      />
    ),
    voice: voice.button,
  };
  // Gives false for a tool that has moved, which React renders as nothing, so no button appears in
  // both places.
  const inRow = (tool: Tool) => !moved.includes(tool) && buttons[tool];

  function closeAfter({ target }: MouseEvent) {
    // One listener on the group hears the clicks of its buttons as they bubble. The target may be
    // an icon inside a button, hence `closest`; a click between the buttons finds none and leaves
    // the group open.
    const button = (target as Element).closest('button');
    // The emoji picker belongs to its button.
    if (button && !button.ariaHasPopup) setOpen(false);
  }
  return (
    <>
      {isOpen && (
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions, jsx-a11y/click-events-have-key-events -- hears of its buttons
        <div role="group" aria-label={translate('More tools')} className={style.more} onClick={closeAfter}>
          {moved.map((tool) => buttons[tool])}
        </div>
      )}
      <div ref={row} className={classes(compose.tools, style.tools)}>
        <AttachButton {...{ uploads, box }} size="sm" />
        {inRow('format')}
        {inRow('mention')}
        {inRow('emoji')}
        <DictateButton text={written} heard={heard} polishAs="message" isWaiting={voice.isStarting} />
        {inRow('urgent')}
        {moved.length > 0 && (
          <IconButton
            {...keepFocusProps}
            size="sm"
            label={translate('More tools')}
            icon={<Ellipsis />}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          />
        )}
        {/* The last of them: it comes with the first letter, and moves nothing. */}
        <PolishButton text={written} as="message" />
        <span className={style.gap} />
        {inRow('voice')}
        {sending}
      </div>
    </>
  );
}

/** What makes the emoji button one for GIFs too, where there are any. */
function withGifs(service: GifSetup | undefined, onGif: ComposerToolsProps['onGif']) {
  // With an empty object the emoji button keeps its own label and picker.
  if (!service) return {};
  // The share is registered after `onGif` has resolved, so a GIF whose sending was rejected is not
  // registered.
  const send = (gif: ChatGif, words: string) =>
    void onGif(gif).then(() => registerGifShare(service, gif, words));
  return {
    label: translate('Emoji and GIFs'),
    // The picker is imported when this is called, so its code need not load with the composer. The
    // returned component adds the service and the sending to the props it is given.
    loadPicker: async () => {
      const { EmojiAndGifPicker } = await import('../gifs/emoji-and-gif-picker.tsx');
      return (picker: EmojiPickerProps) => <EmojiAndGifPicker {...picker} service={service} onGif={send} />;
    },
  };
}

/** As if somebody had typed "@": the list of people opens. */
function beginMention(box: HTMLTextAreaElement): void {
  // A space goes in front when the caret follows a character: "Hi" becomes "Hi @", and "Hi " does
  // too. At the start of the box or after a line break it is just "@".
  editBox(box, (text, start, end) =>
    insertAtSelection(text, start, end, /\S$/.test(text.slice(0, start)) ? ' @' : '@'),
  );
}
