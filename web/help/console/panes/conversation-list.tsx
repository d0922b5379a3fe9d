import { Hash, MessageCircle, UsersRound } from 'lucide-react';
import type { VisitConversation } from '#shared/records/support-visits.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './panes.module.css';

const icons = { channel: Hash, direct: MessageCircle, group: UsersRound };

type VisitConversationListProps = {
  conversations: readonly VisitConversation[] | undefined;
  isPending: boolean;
  error: unknown;
  current: string | null;
  onPick: (id: string) => void;
  /** Beside the conversation. */
  compact?: boolean;
};

export function VisitConversationList({
  conversations,
  isPending,
  error,
  current,
  onPick,
  compact = false,
}: VisitConversationListProps) {
  if (!conversations) return isPending ? <SkeletonRows rows={3} /> : <ErrorNotice error={error} />;
  if (conversations.length === 0) return <p>{translate('No conversations yet.')}</p>;
  return (
    <div
      role="group"
      aria-label={translate('Conversations')}
      className={classes(style.conversations, compact && style.compact)}
    >
      {conversations.map(({ id, kind, name, messages }) => {
        const Icon = icons[kind] ?? UsersRound;
        const shown = name ?? translate('Untitled');
        return (
          <button
            key={id}
            type="button"
            aria-current={id === current || undefined}
            title={shown}
            onClick={() => onPick(id)}
          >
            <Icon />
            <span dir="auto" className={text.clip}>
              {shown}
            </span>
            <small>
              {formatNumber(messages)}
              <span className={text.hidden}> {translate('messages')}</span>
            </small>
          </button>
        );
      })}
    </div>
  );
}
