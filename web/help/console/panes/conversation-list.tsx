/*
 * Lists a visit's conversations as buttons that report the picked id, and marks the current one.
 * The query comes from the caller, so this component fetches nothing itself and passes the same
 * query on to ShowOlder for further pages.
 */
import { Hash, MessageCircle, UsersRound } from 'lucide-react';
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import type { VisitConversations } from '../queries.ts';
import { ShowOlder } from './pane-parts.tsx';
import style from './panes.module.css';

/**
 * Keyed by the conversation's kind.
 */
const icons = { channel: Hash, direct: MessageCircle, group: UsersRound };

type VisitConversationListProps = {
  query: VisitConversations;
  /**
   * Null where no conversation is open, so that no button is marked.
   */
  current: string | null;
  onPick: (id: string) => void;
  /** Beside the conversation. */
  compact?: boolean;
};

export function VisitConversationList({
  query,
  current,
  onPick,
  compact = false,
}: VisitConversationListProps) {
  const { data, error } = query;
  // An error is shown only while there is no data at all; if a later fetch fails, the rows already
  // loaded stay in place.
  if (!data) return error ? <ErrorNotice error={error} /> : <SkeletonRows rows={3} />;
  const conversations = data.pages.flatMap((page) => page.data);
  if (conversations.length === 0) return <p>{translate('No conversations yet.')}</p>;
  return (
    <div
      role="group"
      aria-label={translate('Conversations')}
      className={classes(style.conversations, compact && style.compact)}
    >
      {conversations.map(({ id, kind, name, messages }) => {
        // A kind without an entry gets the group icon, as rendering an undefined component would
        // make React throw.
        const Icon = icons[kind] ?? UsersRound;
        // Also set as the button's title, so a name that is clipped can still be read in full.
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
      <ShowOlder query={query} />
    </div>
  );
}
