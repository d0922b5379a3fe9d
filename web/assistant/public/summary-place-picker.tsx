/*
 * Lets a person choose a channel, a chat or nothing as the place for a summary. The choice itself
 * lives with the caller: it comes in as an object, is flattened to a string such as "channel:42"
 * for the select, and is split into an object again on change. The options come from the data of
 * the chat sidebar, so until that is there only the none option is offered.
 */
import type { ReactNode } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';

/** Where a summary is posted. Null: the person decides later. */
export type SummaryPlace = { kind: 'channel' | 'chat'; id: string } | null;

type Props = {
  value: SummaryPlace;
  onChange: (place: SummaryPlace) => void;
  label?: string;
  hint?: ReactNode;
  /** What choosing none is called. */
  none?: string;
};

/** The conversations in which the person can post something. */
export function SummaryPlacePicker({
  value,
  onChange,
  label = translate('Where the summary goes'),
  hint,
  none = translate('Decide after the meeting'),
}: Props) {
  const { data: side } = useChatSidebar();
  // A value that names a conversation left out here matches no option, though the caller still
  // holds it.
  const isInUse = ({ archived, joined }: Conversation) => !archived && joined;
  // The default covers the time before the sidebar data is there. A group with nothing to show
  // gives false, which React renders as nothing, so no empty heading appears.
  const group = (name: string, kind: 'channel' | 'chat', conversations: readonly Conversation[] = []) => {
    const shown = conversations.filter(isInUse);
    return (
      shown.length > 0 && (
        <optgroup label={name}>
          {shown.map((conversation) => (
            <option key={conversation.id} value={`${kind}:${conversation.id}`}>
              {conversationTitle(conversation)}
            </option>
          ))}
        </optgroup>
      )
    );
  };
  return (
    <Select
      label={label}
      hint={hint}
      value={value ? `${value.kind}:${value.id}` : ''}
      onChange={({ target }) => {
        // Ids must hold no colon, since only the first two pieces are kept: "chat:a:b" would give
        // the id "a".
        const [kind, id] = target.value.split(':');
        // A value without a colon leaves id undefined, and the caller gets null. The test of kind
        // also narrows the plain string to the two kinds that the type allows.
        onChange(id && (kind === 'channel' || kind === 'chat') ? { kind, id } : null);
      }}
    >
      <option value="">{none}</option>
      {group(translate('Channels'), 'channel', side?.channels)}
      {group(translate('Chats'), 'chat', side?.direct)}
    </Select>
  );
}
