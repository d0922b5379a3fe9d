/*
 * A button that fetches a picker on demand, shows it beside itself and takes it away at the next
 * press. The loaded component is the only state: while it is there the picker is open, and closing
 * sets it back to null.
 */
import { Smile } from 'lucide-react';
import { type ComponentProps, type ComponentType, useId, useState } from 'react';
import { IconButton } from '../ui/button.tsx';
import { useFailureToast } from '../ui/use-action.ts';
import { translate } from '../words.ts';
import type { EmojiPickerProps } from './emoji-picker.tsx';
import { keepFocusProps } from './keep-focus.ts';

type EmojiButtonProps = Partial<ComponentProps<typeof IconButton>> & {
  /**
   * Picking does not close the picker. The caller gets `close` and decides.
   */
  onPick: (emoji: string, close: () => void) => void;
  /** Fetches a picker that has more than emoji. */
  loadPicker?: () => Promise<ComponentType<EmojiPickerProps>>;
};

const loadEmojiPicker = async () => (await import('./emoji-picker.tsx')).EmojiPicker;

/** Opens the emoji picker, which is fetched when it is first wanted. */
export function EmojiButton({ onPick, loadPicker = loadEmojiPicker, ...button }: EmojiButtonProps) {
  const tellFailure = useFailureToast();
  const id = useId();
  const [Picker, setPicker] = useState<ComponentType<EmojiPickerProps> | null>(null);
  const close = () => setPicker(null);

  // If fetching fails, the person is told and `Picker` stays null, so another press tries again.
  async function open() {
    try {
      const Loaded = await loadPicker();
      // React calls a function given to a state setter as an updater. The component is itself a
      // function, so it is wrapped to be stored, not called.
      setPicker(() => Loaded);
    } catch (error) {
      tellFailure(error);
    }
  }
  // The caller's props come after the label and icon and can replace them, but before the ARIA
  // state and `onClick`, which they cannot.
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
