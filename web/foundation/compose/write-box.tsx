/**
 * What longer texts are written with. This folder has its parts, for the composers that are no field of a form.
 *
 * - Change a box's text with `editBox`, never by setting its value: the browser's undo goes on working.
 * - `WriteBox` lets people talk, too; a box of one's own takes the tools of `web/foundation/dictation/` with a `WrittenText`.
 * - What is not sent yet lives in an `unsentStore`, so that it outlives its page; `wipeDevice` forgets it when somebody signs out.
 * - A letter draws its text box and nothing else: what stands around it watches a part of the text's store with `useStorePart`,
 *   such as whether there are words at all. `npm run bench everyday` tells what a letter costs.
 */
import { Type } from 'lucide-react';
import {
  type ClipboardEventHandler,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { AddToVoiceChip } from '../dictation/add-to-voice-chip.tsx';
import { DictateButton } from '../dictation/dictate-button.tsx';
import { PolishButton } from '../dictation/polish-button.tsx';
import type { WrittenText } from '../dictation/written-text.ts';
import { createStore, type Readable } from '../store.ts';
import { IconButton } from '../ui/button.tsx';
import fields from '../ui/fields.module.css';
import { describedBy, FieldFrame } from '../ui/fields.tsx';
import { translate } from '../words.ts';
import style from './compose-box.module.css';
import { insertInBox } from './edit-box.ts';
import { EmojiButton } from './emoji-button.tsx';
import { FormatBar, formatByKey } from './format-bar.tsx';
import { keepFocusProps } from './keep-focus.ts';
import type { MentionPerson } from './mentions.ts';
import { rememberEmoji } from './recent-emoji.ts';
import { useMentions } from './use-mentions.tsx';
import { useVoiceNotes } from './use-voice-notes.tsx';

type WriteBoxProps = {
  id?: string;
  /** The field itself, for tools that lead back to it. */
  box?: RefObject<HTMLTextAreaElement | null>;
  label: string;
  hint?: ReactNode;
  optional?: boolean;
  value: string;
  onChange: (text: string) => void;
  maxLength?: number;
  rows?: number;
  placeholder?: string;
  autoFocus?: boolean;
  readOnly?: boolean;
  /** Offered while somebody types "@". */
  people?: readonly MentionPerson[];
  /** Where files can be attached: the button that adds them, what is attached, and what pasted files do. */
  uploads?: {
    button: ReactNode;
    tray: ReactNode;
    onPaste: ClipboardEventHandler;
    /** Takes voice notes. */
    add: (files: File[]) => void;
  };
  /** Where the form keeps its text: words that are still being written down when it closes come there. */
  kept?: Pick<WrittenText, 'place' | 'addLate'>;
  /** More tools, after the box's own. They reach the text through `editBox`. */
  tools?: ReactNode;
};

const NOBODY: readonly MentionPerson[] = [];

/** A field of a form for longer texts, with formatting, emoji and the naming of people. */
export function WriteBox({
  id: givenId,
  box: givenBox,
  label,
  hint,
  optional = false,
  value,
  onChange,
  rows = 5,
  people = NOBODY,
  uploads,
  kept,
  tools,
  ...control
}: WriteBoxProps) {
  const ownId = useId();
  const id = givenId ?? ownId;
  const box = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle<HTMLTextAreaElement | null, HTMLTextAreaElement | null>(
    givenBox,
    () => box.current,
    [],
  );
  const [showsFormats, setShowsFormats] = useState(false);
  const mentions = useMentions(box, people);
  const store = useAsStore(value);
  const place = kept?.place ?? store;
  const voice = useVoiceNotes(box, { place, onNote: (note) => uploads?.add([note]) });
  const text: WrittenText = { box, store, place, addLate: kept?.addLate };
  useEffect(() => {
    // Whoever comes back to a text goes on where they stopped.
    const field = box.current;
    if (field && field === document.activeElement)
      field.setSelectionRange(field.value.length, field.value.length);
  }, []);
  return (
    <FieldFrame
      {...{ id, hint }}
      label={
        <>
          {label}
          {optional && <span className={fields.optional}> {translate('(optional)')}</span>}
        </>
      }
    >
      <div className={style.box}>
        <AddToVoiceChip box={box} />
        {showsFormats && <FormatBar box={box} />}
        <textarea
          {...control}
          {...describedBy(id, { hint })}
          {...mentions.attributes}
          {...{ id, rows, value }}
          ref={box}
          onChange={({ target }) => {
            onChange(target.value);
            mentions.follow(target.selectionStart);
          }}
          onSelect={({ currentTarget }) => mentions.follow(currentTarget.selectionStart)}
          onBlur={() => mentions.follow(null)}
          onKeyDown={(event) => mentions.onKeyDown(event) || formatByKey(event)}
          onPaste={uploads?.onPaste}
        />
        {uploads?.tray}
        {voice.bar}
        <div className={style.tools} hidden={Boolean(voice.bar)}>
          {uploads?.button}
          <IconButton
            size="sm"
            label={translate('Formatting')}
            icon={<Type />}
            aria-pressed={showsFormats}
            {...keepFocusProps}
            onClick={() => setShowsFormats(!showsFormats)}
          />
          <EmojiButton
            size="sm"
            onPick={(emoji) => {
              rememberEmoji(emoji);
              if (box.current) insertInBox(box.current, emoji);
            }}
          />
          <DictateButton text={text} polishAs="message" isWaiting={voice.isStarting || control.readOnly} />
          {tools}
          <PolishButton text={text} as="message" />
          {uploads && voice.button}
        </div>
      </div>
      {voice.error}
      {mentions.list}
    </FieldFrame>
  );
}

/** For tools that watch a part of the text only. */
function useAsStore(text: string): Readable<{ text: string }> {
  const [store] = useState(() => createStore({ text }));
  useLayoutEffect(() => store.set({ text }), [store, text]);
  return store;
}
