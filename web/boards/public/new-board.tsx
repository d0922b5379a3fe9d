/*
 * Collects what a new board needs and sends it with `makeBoard`: a format, a name, the chat for
 * the finished PDF and, for a calendar, the month. `NewBoard` holds the chosen chat while
 * `NewBoardDrawer` comes and goes, so format, name and month start afresh with each opening.
 * Submitting goes through `sendOnce`; once the board is made, the chat is remembered on the device
 * and the caller gets the new id.
 */
import { useMutation } from '@tanstack/react-query';
import { type SubmitEvent, useEffect, useId, useRef, useState } from 'react';
import { boardFormatLabels, boardTemplates, templateWords } from '#shared/boards/templates.ts';
import type { Conversation } from '#shared/records/chat.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { type BoardFormat, boardFormats } from '#shared/vocabulary/boards.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { useMe } from '#web/foundation/me.tsx';
import { keptAttempts, sendOnce } from '#web/foundation/send-once.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { currentLanguage, translate, unmarked } from '#web/foundation/words.ts';
import { calendarMonthChoices } from '../calendar-months.ts';
import { FormatPreview } from '../list/format-preview.tsx';
import { makeBoard } from '../queries.ts';
import style from './new-board.module.css';

/**
 * Where the device keeps the chat used for the last board made; under another key that memory
 * would be lost.
 */
const finishToKey = 'varno.lumra.finishTo';

type Props = {
  open: boolean;
  onClose: () => void;
  onMade: (boardId: string) => void;
  /** A conversation to offer first for the PDF. */
  place?: string;
};

export function NewBoard({ open, ...props }: Props) {
  // The chosen chat outlives the drawer.
  const [chosen, setChosen] = useState('');
  // Closing unmounts the drawer, which resets its fields and also drops the callback given to
  // `mutate`.
  return open ? <NewBoardDrawer {...props} chosen={chosen} onChoose={setChosen} /> : null;
}

type DrawerProps = Omit<Props, 'open'> & { chosen: string; onChoose: (conversationId: string) => void };

function NewBoardDrawer({ onClose, onMade, place, chosen, onChoose }: DrawerProps) {
  const formId = useId();
  const [format, setFormat] = useState<BoardFormat | null>(null);
  const [name, setName] = useState('');
  // Worked out once, so that the list and the chosen `start` still fit together if the drawer
  // stays open into a new month.
  const [months] = useState(() => calendarMonthChoices(new Date()));
  const [start, setStart] = useState(months[0]?.start ?? '');
  const { data: side } = useChatSidebar();
  const chats = [...(side?.channels ?? []), ...(side?.direct ?? [])];
  // Derived on each render, because the chats may arrive after the first one. The person's own
  // choice goes before `place`, and that before the chat remembered on the device.
  const finishTo = chatFor(chats, [chosen, place, readFromDevice(finishToKey)]);
  // Named after the membership, so that two memberships do not share their attempts.
  const attempts = keptAttempts(`new-board.${useMe().me.membership?.id ?? ''}`);
  // What was tried when the drawer was open before may stand in the list behind it by now: other words are another board.
  const [before] = useState(() => attempts.get().keys);
  const making = useMutation({
    // The form passes the board without the attempt fields, which `sendOnce` supplies. Keys from
    // before this opening are taken out: with `before` as [a], an `insteadOf` of [a, b] goes out
    // as [b], and the board made under a is left alone.
    mutationFn: (board: Omit<Parameters<typeof makeBoard>[0], keyof Attempt>) =>
      sendOnce(attempts, board, ({ insteadOf, ...request }) =>
        makeBoard({ ...request, insteadOf: insteadOf.filter((key) => !before.includes(key)) }),
      ),
    // Belongs to the mutation itself, so it runs even if the drawer has closed meanwhile, unlike
    // the callback given to `mutate`.
    onSuccess: () => keepOnDevice(finishToKey, finishTo),
  });
  const title = name.trim();
  // `finishTo` is empty while there are no chats, so no board starts without a place for its PDF.
  const canStart = format !== null && title !== '' && finishTo !== '' && !making.isPending;
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    if (!canStart) return;
    // The template's words in the language in use, each under its untranslated text.
    const words = Object.fromEntries(templateWords(format).map((word) => [word, unmarked(translate(word))]));
    // For other formats the spread gets `false` and adds nothing, so a month goes along with
    // calendars alone.
    making.mutate(
      { title, format, finishTo, words, ...(format === 'calendar' && inMonth(start)) },
      // Not for whoever closed the sheet or went elsewhere meanwhile.
      { onSuccess: ({ id }) => onMade(id) },
    );
  };
  const pick = (next: BoardFormat) => {
    setFormat(next);
    // The label is proposed just for an empty name. One that is there, typed or filled in by an
    // earlier pick, stays.
    if (title === '') setName(unmarked(translate(boardFormatLabels[next])));
  };
  return (
    <Drawer
      open
      wide
      onClose={onClose}
      title={translate('Start a Lumra board')}
      footer={
        <>
          <Button type="submit" form={formId} disabled={!canStart} busy={making.isPending}>
            {translate('Start board')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit} className={style.form}>
        <FormatPicker format={format} onPick={pick} />
        {format === 'calendar' && (
          <Select
            label={translate('Which month')}
            value={start}
            onChange={({ target }) => setStart(target.value)}
          >
            {months.map((month) => (
              <option key={month.start} value={month.start}>
                {month.name}
              </option>
            ))}
          </Select>
        )}
        <TextField
          label={translate('Board name')}
          maxLength={120}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Select
          label={translate('When it finishes, send the PDF to')}
          hint={side && chats.length === 0 && translate('Join a channel or start a chat first.')}
          value={finishTo}
          onChange={({ target }) => onChoose(target.value)}
        >
          {chats.map((chat) => (
            <option key={chat.id} value={chat.id}>
              {conversationTitle(chat)}
            </option>
          ))}
        </Select>
        <ErrorNotice error={making.error} />
      </form>
    </Drawer>
  );
}

/** The first of the wishes that is there, or the first chat. */
function chatFor(chats: readonly Conversation[], wishes: readonly (string | null | undefined)[]): string {
  // Wishes of '', 'c2' and 'c3' with the chats c1 and c3 give 'c3', since ids without a chat are
  // passed over, as are null and undefined. If none fits, the first chat is taken; with no chats
  // the result is ''.
  const wish = wishes.find((wanted) => chats.some(({ id }) => id === wanted));
  return wish ?? chats[0]?.id ?? '';
}

/** The days are named in the language in use, where the platform knows it. */
function inMonth(start: string): { start: string; locale?: string } {
  // oxlint-disable-next-line no-restricted-properties -- the server writes them
  const [locale] = Intl.DateTimeFormat.supportedLocalesOf(currentLanguage());
  // If the platform does not support the language, `locale` is left out altogether instead of
  // being sent as undefined.
  return { start, ...(locale && { locale }) };
}

/**
 * Toggle buttons in a labelled group, with `aria-pressed` telling which one is chosen. The choice
 * itself belongs to the drawer.
 */
function FormatPicker({
  format,
  onPick,
}: {
  /**
   * Null until the first pick: no format is preselected.
   */
  format: BoardFormat | null;
  onPick: (format: BoardFormat) => void;
}) {
  const id = useId();
  const ref = useRef<HTMLDivElement>(null);
  // Once, on mount: repeated on later renders it would pull the focus out of the name field during
  // typing.
  useEffect(() => ref.current?.querySelector('button')?.focus(), []);
  return (
    <div role="group" aria-labelledby={id}>
      <h3 id={id} className={style.label}>
        {translate('Start from')}
      </h3>
      <div ref={ref} className={style.formats}>
        {boardFormats.map((one) => (
          <button key={one} type="button" aria-pressed={one === format} onClick={() => onPick(one)}>
            <FormatPreview format={one} />
            <span>
              <b>{translate(boardTemplates[one].name)}</b>
              <small>{translate(boardTemplates[one].about)}</small>
            </span>
          </button>
        ))}
      </div>
    </div>
  );
}
