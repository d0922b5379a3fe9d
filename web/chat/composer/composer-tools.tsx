import { ArrowUp, AtSign, CircleAlert, Type } from 'lucide-react';
import type { RefObject } from 'react';
import { AttachButton } from '#web/files/public/attach-button.tsx';
import type { Uploads } from '#web/files/public/uploads.ts';
import compose from '#web/foundation/compose/compose-box.module.css';
import { editBox, insertInBox } from '#web/foundation/compose/edit-box.ts';
import { EmojiButton } from '#web/foundation/compose/emoji-button.tsx';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { rememberEmoji } from '#web/foundation/compose/recent-emoji.ts';
import { insertAtSelection } from '#web/foundation/compose/text-tools.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './chat-composer.module.css';
import type { UnsentStore } from './unsent-message.ts';

type ComposerToolsProps = {
  box: RefObject<HTMLTextAreaElement | null>;
  store: UnsentStore;
  uploads: Uploads;
  canSend: boolean;
  showsFormats: boolean;
  onFormats: () => void;
};

export function ComposerTools({ box, store, uploads, canSend, showsFormats, onFormats }: ComposerToolsProps) {
  const { urgent } = useStore(store);

  function mentionSomeone() {
    if (!box.current) return;
    editBox(box.current, (text, start, end) =>
      insertAtSelection(text, start, end, /\S$/.test(text.slice(0, start)) ? ' @' : '@'),
    );
  }
  return (
    <div className={classes(compose.tools, style.tools)}>
      <AttachButton uploads={uploads} size="sm" />
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Formatting')}
        icon={<Type />}
        aria-pressed={showsFormats}
        onClick={onFormats}
      />
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Mention someone')}
        icon={<AtSign />}
        onClick={mentionSomeone}
      />
      <EmojiButton
        size="sm"
        onPick={(emoji) => {
          rememberEmoji(emoji);
          if (box.current) insertInBox(box.current, emoji);
        }}
      />
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Mark as urgent')}
        title={
          urgent
            ? translate('Urgent: it comes through quiet hours and Focus. Press again for a normal message.')
            : translate('Mark as urgent')
        }
        icon={<CircleAlert />}
        aria-pressed={urgent}
        onClick={() => store.set((old) => ({ ...old, urgent: !old.urgent }))}
      />
      <span className={style.gap} />
      <IconButton
        {...keepFocusProps}
        type="submit"
        size="sm"
        label={translate('Send')}
        title={
          uploads.failed
            ? translate('Remove the file that didn’t upload, or try it again, before you send.')
            : translate('Send')
        }
        icon={<ArrowUp />}
        disabled={!canSend}
        className={style.send}
      />
    </div>
  );
}
