import { ArrowUp } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './chat-box.module.css';

type ChatBoxProps = {
  /** Who reads it, for those who do not see the box. */
  label: string;
  placeholder: string;
  most: number;
  value: string;
  onChange: (value: string) => void;
  /** Only called when there is something to send. */
  onSend: () => void;
  /** An earlier message has to arrive first. */
  busy?: boolean;
  /** Buttons before the text, such as for files. */
  tools?: ReactNode;
  onPaste?: (files: File[]) => void;
  ref?: Ref<HTMLTextAreaElement>;
};

/** Where one writes to the team. Enter sends; with Shift it begins a new line. */
export function ChatBox({
  label,
  placeholder,
  most,
  value,
  onChange,
  onSend,
  busy = false,
  tools,
  onPaste,
  ref,
}: ChatBoxProps) {
  const canSend = value.trim() !== '' && !busy;
  return (
    <div className={style.box}>
      {tools}
      <textarea
        ref={ref}
        rows={1}
        maxLength={most}
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          if (canSend) onSend();
        }}
        onPaste={(event) => {
          const files = Array.from(event.clipboardData.files);
          if (files.length === 0 || !onPaste) return;
          event.preventDefault();
          onPaste(files);
        }}
      />
      <PlainButton
        title={translate('Send')}
        aria-label={translate('Send')}
        className={style.send}
        disabled={!canSend}
        aria-busy={busy || undefined}
        // The text keeps the focus, and phones their keyboard.
        onPointerDown={(event) => event.preventDefault()}
        onClick={onSend}
      >
        <ArrowUp />
      </PlainButton>
    </div>
  );
}
