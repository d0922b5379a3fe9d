/*
 * Offers the person's own and the team's saved replies in one menu that opens upwards from an icon
 * button. Picking one closes the menu, hands its text to `onPick` and reports which list it came
 * from.
 */
import { MessageSquareQuote } from 'lucide-react';
import type { SavedReply } from '#shared/records/tickets.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { useMyReplies, useSavedReplies } from '#web/foundation/queries.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { translate } from '#web/foundation/words.ts';
import { tellReplyUsed } from './queries.ts';
import style from './saved-replies-menu.module.css';

/**
 * Cuts only what the menu shows, while `onPick` gets the whole text. The count is in UTF-16 units,
 * so an emoji on units 59 and 60 is split, and `toWellFormed` turns the half that is left into a
 * replacement character.
 */
const SHOWN_CHARACTERS = 60;

/** Answers that are given often, the person's own first. Nothing while there are none. */
export function SavedRepliesMenu({ onPick }: { onPick: (text: string) => void }) {
  const { data: own = [] } = useMyReplies();
  const { data: team = [] } = useSavedReplies();
  // Both lists count as empty until their data is there, so the button appears once either has a
  // reply.
  if (own.length + team.length === 0) return null;
  const item = (list: 'my-replies' | 'saved-replies', { id, name, text }: SavedReply, close: () => void) => (
    <button
      key={id}
      type="button"
      role="menuitem"
      className={style.reply}
      onClick={() => {
        close();
        onPick(text);
        tellReplyUsed(list, id);
      }}
    >
      <b dir="auto">{name}</b>
      {list === 'my-replies' && <small>{translate('Yours')}</small>}
      <span dir="auto">{text.slice(0, SHOWN_CHARACTERS).toWellFormed()}</span>
    </button>
  );
  return (
    <Menu
      up
      align="left"
      trigger={(attributes) => (
        <IconButton
          {...attributes}
          {...keepFocusProps}
          size="sm"
          label={translate('Saved replies')}
          icon={<MessageSquareQuote />}
          data-help="saved-replies"
        />
      )}
      items={(close) => [
        ...own.map((reply) => item('my-replies', reply, close)),
        ...team.map((reply) => item('saved-replies', reply, close)),
      ]}
    />
  );
}
