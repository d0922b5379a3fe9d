/*
 * Draws a floating bar with the quick emoji, a button for any other one and, where it is offered,
 * a button that copies the text. A picked emoji goes to `useReactions`, which adds it or takes it
 * back, and the bar closes; copying and Escape close it as well. Its place is worked out from the
 * list row around it, so it has to be rendered inside an `li`.
 */
import { Copy, SmilePlus } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { EmojiButton } from '#web/foundation/compose/emoji-button.tsx';
import { walkByArrow } from '#web/foundation/compose/walk-by-arrow.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import menu from '#web/foundation/ui/menu.module.css';
import { placeBeside } from '#web/foundation/ui/place-beside.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFloating } from '#web/foundation/ui/use-floating.ts';
import { translate } from '#web/foundation/words.ts';
import { emojiLabel } from './message-reactions.ts';
import { quickReactions } from './quick-reactions.ts';
import style from './reactions.module.css';
import { useReactions } from './use-reactions.ts';

type QuickReactBarProps = {
  message: ChatMessage;
  /** A finger has no other way to copy, since its long press opens this. */
  offersCopy: boolean;
  onClose: () => void;
};

/** The reactions at hand, over the message's row. */
export function QuickReactBar({ message, offersCopy, onClose }: QuickReactBarProps) {
  const id = useId();
  const ref = useRef<HTMLDivElement>(null);
  // Passed as the initialiser, so the emoji are chosen once per mount. A pick raises the count of
  // use, which must not reorder the buttons while they are shown.
  const [quick] = useState(quickReactions);
  const { pick, isMine } = useReactions(message);
  const toast = useToast();
  useFloating(ref, placeOverRow, onClose);
  // The keyboard starts at the first emoji. Without `preventScroll` the browser could scroll the
  // list to the focused button.
  useEffect(() => ref.current?.querySelector('button')?.focus({ preventScroll: true }), []);

  const pickAndClose = (emoji: string) => {
    pick(emoji);
    onClose();
  };
  function copy() {
    // Browsers leave out `clipboard` on pages without a secure context; the chain then skips
    // `then` too. Only success gets a toast, and the bar closes without waiting for it.
    navigator.clipboard?.writeText(message.text).then(
      () => toast(translate('Copied')),
      () => {},
    );
    onClose();
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    // The panel beside the conversation stays open.
    event.preventDefault();
    event.stopPropagation();
    onClose();
  }
  return (
    <>
      <span hidden aria-controls={id} />
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- how one leaves it */}
      <div
        ref={ref}
        id={id}
        role="dialog"
        tabIndex={-1}
        popover="manual"
        aria-label={translate('React')}
        className={classes(menu.menu, style.quick)}
        onContextMenu={(event) => event.preventDefault()}
        onKeyDown={onKeyDown}
      >
        <div role="group" aria-label={translate('Quick reactions')} {...walkByArrow}>
          {quick.map((emoji) => (
            <button
              key={emoji}
              type="button"
              className={style.emoji}
              aria-label={emojiLabel(emoji)}
              title={emojiLabel(emoji)}
              aria-pressed={isMine(emoji)}
              onClick={() => pickAndClose(emoji)}
            >
              {emoji}
            </button>
          ))}
        </div>
        <EmojiButton label={translate('Any emoji')} icon={<SmilePlus />} onPick={pickAndClose} />
        {offersCopy && message.text && (
          <IconButton label={translate('Copy text')} icon={<Copy />} onClick={copy} />
        )}
      </div>
    </>
  );
}

/** Near the top of the list there is no room above the row. */
const ROOM_ABOVE_PX = 64;

/**
 * Measures from the row's top to the top of the nearest ancestor that scrolls. A row at 150 in a
 * list that starts at 100 has 50 pixels, less than 64, so `up` is false; from 164 on it is true.
 * Outside an `li` the bar is not placed at all.
 */
function placeOverRow(bar: HTMLElement): void {
  const row = bar.closest('li');
  if (!row) return;
  let list = row.parentElement;
  while (list && !/auto|scroll/.test(getComputedStyle(list).overflowY)) list = list.parentElement;
  // Without a scrolling ancestor the top of the window counts.
  const top = list?.getBoundingClientRect().top ?? 0;
  const up = row.getBoundingClientRect().top - top >= ROOM_ABOVE_PX;
  placeBeside(bar, row, { align: 'right', up });
}
