import { Smile } from 'lucide-react';
import { type ComponentProps, type ComponentType, useId, useState } from 'react';
import { IconButton } from '../ui/button.tsx';
import { useFailureToast } from '../ui/use-action.ts';
import { translate } from '../words.ts';
import type { EmojiPickerProps } from './emoji-picker.tsx';
import { keepFocusProps } from './keep-focus.ts';

type EmojiButtonProps = Partial<ComponentProps<typeof IconButton>> & {
  onPick: (emoji: string, close: () => void) => void;
};

/** Opens the emoji picker, which is fetched when it is first wanted. */
export function EmojiButton({ onPick, ...button }: EmojiButtonProps) {
  const tellFailure = useFailureToast();
  const id = useId();
  const [Picker, setPicker] = useState<ComponentType<EmojiPickerProps> | null>(null);
  const close = () => setPicker(null);

  async function open() {
    try {
      const { EmojiPicker } = await import('./emoji-picker.tsx');
      setPicker(() => EmojiPicker);
    } catch (error) {
      tellFailure(error);
    }
  }
  return (
    <>
      <IconButton
        label={translate('Emoji')}
        icon={<Smile />}
        {...button}
        {...keepFocusProps}
        aria-haspopup="dialog"
        aria-expanded={Picker !== null}
        aria-controls={id}
        onClick={() => (Picker ? close() : void open())}
      />
      {Picker && <Picker id={id} pick={(emoji) => onPick(emoji, close)} close={close} />}
    </>
  );
}
