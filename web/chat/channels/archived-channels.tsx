/*
 * Shows the archived channels as a collapsible panel, with a link to each and a restore button
 * where the person may manage that channel. The list comes from a query hook, and its length is
 * needed for the heading even while the panel is closed; the rows are built only once it is open.
 * Restoring is left to the parent: a row hands its whole conversation to onRestore and changes
 * nothing itself.
 */
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { Link } from 'react-router';
import type { Conversation } from '#shared/records/chat.ts';
import { ConversationIcon, conversationTitle } from '#web/foundation/chat-sidebar.tsx';
import { relativeTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { useArchivedChannels } from './queries.ts';
import style from './team-chat-page.module.css';

/** Nothing where no channel is archived. */
export function ArchivedChannels({ onRestore }: { onRestore: (conversation: Conversation) => void }) {
  // While the query is loading or has failed without data, the default makes it look like an empty
  // list, so neither a spinner nor an error appears.
  const { data: channels = [] } = useArchivedChannels();
  const [isOpen, setOpen] = useState(false);
  // Must stay below both hooks: React needs the same hooks in the same order on each render, also
  // when the list goes from empty to filled.
  if (channels.length === 0) return null;
  return (
    <section tabIndex={-1} className={classes(panel.panel, style.archived)}>
      <h2>
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <ChevronDown />
          {translate('Archived channels ({n})', { n: channels.length })}
        </button>
      </h2>
      {isOpen && (
        <ul className={panel.rows}>
          {channels.map((channel) => {
            const { id, lastMessageAt, can } = channel;
            // Also goes into the button's aria-label, so that several buttons reading "Restore"
            // can be told apart by a screen reader.
            const name = conversationTitle(channel);
            return (
              <li key={id} className={panel.row}>
                <ConversationIcon conversation={channel} />
                <Link to={`/app/chat/${id}`} className={panel.text}>
                  <span dir="auto">{name}</span>
                  <small>
                    {lastMessageAt
                      ? translate('Last message {when}', { when: relativeTime(lastMessageAt) })
                      : translate('No messages')}
                  </small>
                </Link>
                {can.manage && (
                  <Button
                    variant="secondary"
                    size="sm"
                    aria-label={translate('Restore {name}', { name })}
                    onClick={() => onRestore(channel)}
                  >
                    {translate('Restore')}
                  </Button>
                )}
              </li>
            );
          })}
        </ul>
      )}
    </section>
  );
}
