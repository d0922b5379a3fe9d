/*
 * Shows either the emoji picker or the GIF picker, with tabs to change between them. Which one is
 * shown is the only state here, and the tabs are handed to the picker on screen to place. Changing
 * tabs unmounts the other picker, so words typed for GIFs are gone on return.
 */
import { useState } from 'react';
import type { ChatGif, GifSetup } from '#shared/records/chat.ts';
import { EmojiPicker, type EmojiPickerProps } from '#web/foundation/compose/emoji-picker.tsx';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './gif-picker.module.css';
import { GifPicker } from './gif-picker.tsx';

type EmojiAndGifPickerProps = EmojiPickerProps & {
  service: GifSetup;
  onGif: (gif: ChatGif, words: string) => void;
};

type Tab = 'emoji' | 'gifs';

/** The two pickers of a text box, one at a time. */
export function EmojiAndGifPicker({ service, onGif, ...picker }: EmojiAndGifPickerProps) {
  const [shown, show] = useState<Tab>('emoji');
  const tabs = <PickerTabs shown={shown} onShow={show} />;
  if (shown === 'emoji') return <EmojiPicker {...picker} tabs={tabs} />;
  // Calls close before it reports the GIF, so onGif runs with the picker already told to close.
  const pick = (gif: ChatGif, words: string) => {
    picker.close();
    onGif(gif, words);
  };
  return <GifPicker id={picker.id} close={picker.close} {...{ service, pick, tabs }} />;
}

function PickerTabs({ shown, onShow }: { shown: Tab; onShow: (tab: Tab) => void }) {
  // The explicit button type keeps a press from submitting a form around the picker.
  const tab = (name: Tab) => ({
    type: 'button' as const,
    role: 'tab',
    'aria-selected': shown === name,
    onClick: () => onShow(name),
  });
  // The GIFs tab goes without keepFocusProps: GifPicker moves the focus to its own search field as
  // soon as it mounts.
  return (
    <div
      role="tablist"
      aria-label={translate('Emoji or GIFs')}
      className={classes(controls.segments, style.tabs)}
    >
      <button {...tab('emoji')} {...keepFocusProps}>
        {translate('Emoji')}
      </button>
      <button {...tab('gifs')}>{translate('GIFs')}</button>
    </div>
  );
}
