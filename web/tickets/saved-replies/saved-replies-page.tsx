/*
 * Shows the team's saved replies and the person's own as two lists, from which replies are added,
 * changed and deleted. Both lists are drawn by `Replies`, while the page keeps a single `edited`
 * state that the New and Edit buttons set and that opens the one editor. Deleting stays within a
 * row, which asks first and then calls `deleteReply`; that also has the list read again, so the
 * page itself removes nothing.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import { Plus, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { SavedReply } from '#shared/records/tickets.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useCan } from '#web/foundation/me.tsx';
import { useMyReplies, useSavedReplies } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { deleteReply, type ReplyKind } from './queries.ts';
import style from './saved-replies-page.module.css';
import { SavedReplyEditor } from './saved-reply-editor.tsx';

/**
 * What the editor is opened for: `{ kind: 'own' }` begins a new reply, and with `reply` that one
 * is changed.
 */
type Chosen = { kind: ReplyKind; reply?: SavedReply };

/** Answers that are given often: the team's, and the person's own. */
export function SavedRepliesPage() {
  // Without this right the team's list can only be read: the New button is missing from the head
  // and from the empty list, and `onEdit` stays undefined, which takes Edit and Delete off the
  // rows. The person's own list does not depend on it.
  const changesTeams = useCan()('ticket.work');
  // Null means closed. The editor is mounted only while this is set, so after closing it starts
  // with fresh state the next time.
  const [edited, setEdited] = useState<Chosen | null>(null);
  const newTeamReply = changesTeams && (
    <Button icon={<Plus />} onClick={() => setEdited({ kind: 'team' })}>
      {translate('New saved reply')}
    </Button>
  );
  return (
    <>
      <PageHead
        title={translate('Saved replies')}
        lead={translate(
          'Answers your team gives often. Pick one in the reply box, then change what you need.',
        )}
        actions={newTeamReply}
      />
      <SettingsColumn>
        <section tabIndex={-1} className={panel.panel} aria-label={translate('Saved replies')}>
          <Replies
            kind="team"
            query={useSavedReplies()}
            onEdit={changesTeams ? setEdited : undefined}
            empty={
              <EmptyState
                title={translate('No saved replies yet')}
                text={translate('For example “We received your documents” or “Your return has been filed”.')}
                action={newTeamReply}
              />
            }
          />
        </section>
        <section tabIndex={-1} className={panel.panel} aria-label={translate('Only you see these')}>
          <header className={panel.head}>
            <h2 className={style.heading}>{translate('Only you see these')}</h2>
            <Button variant="ghost" size="sm" icon={<Plus />} onClick={() => setEdited({ kind: 'own' })}>
              {translate('New')}
            </Button>
          </header>
          <Replies
            kind="own"
            query={useMyReplies()}
            onEdit={setEdited}
            empty={
              <p className={classes(style.note, text.muted)}>
                {translate(
                  'Your own saved replies show in your quick replies in team chat and in a ticket’s reply box. Nobody else sees them.',
                )}
              </p>
            }
          />
        </section>
      </SettingsColumn>
      {edited && <SavedReplyEditor {...edited} onClose={() => setEdited(null)} />}
    </>
  );
}

type RepliesProps = {
  kind: ReplyKind;
  /**
   * Both missing means that the first answer is still awaited, so no loading flag is needed.
   */
  query: Pick<UseQueryResult<SavedReply[]>, 'data' | 'error'>;
  /** Missing for who may only use them. */
  onEdit?: (chosen: Chosen) => void;
  /**
   * Takes the place of the list once the answer is there and holds no replies.
   */
  empty: ReactNode;
};

/**
 * Picks one of four views, and the order of the checks matters: error, loading, empty, list.
 */
function Replies({ kind, query: { data, error }, onEdit, empty }: RepliesProps) {
  // An error counts only while there is nothing to show. When reading again fails, the replies
  // from the last good answer stay on the page.
  if (error && !data) return <ErrorNotice error={error} />;
  if (!data) return <SkeletonRows rows={3} />;
  // Can only follow the check for missing data: an empty list is an answer, while undefined is
  // none yet.
  if (data.length === 0) return empty;
  return (
    <ul className={panel.rows}>
      {data.map((reply) => (
        <li key={reply.id} className={classes(panel.row, style.reply)}>
          <div className={panel.text}>
            <b dir="auto">{reply.name}</b>
            <p dir="auto">{reply.text}</p>
          </div>
          {onEdit && (
            <span className={style.actions}>
              <Button variant="ghost" size="sm" onClick={() => onEdit({ kind, reply })}>
                {translate('Edit')}
              </Button>
              <DeleteReply kind={kind} reply={reply} />
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}

/**
 * `Required` makes `reply` compulsory, since only a saved reply has an id to delete. Each row has
 * its own question and its own request, so one row's dialog does not touch another's.
 */
function DeleteReply({ kind, reply: { id, name } }: Required<Chosen>) {
  const [isAsking, setAsking] = useState(false);
  // `deleteReply` settles only after the list of this kind has been read again, not as soon as the
  // DELETE is answered. With `own`, for example, that is a DELETE to `/my-replies/{id}` and then a
  // new read of `myRepliesQuery`.
  const deleting = useAction(
    () => deleteReply(kind, id),
    () => setAsking(false),
  );
  return (
    <>
      <IconButton
        size="sm"
        label={translate('Delete {name}', { name })}
        icon={<Trash2 />}
        onClick={() => setAsking(true)}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('Delete “{name}”?', { name })}
        text={
          kind === 'team'
            ? translate('Nobody on the team can pick it any more.')
            : translate('You cannot pick it any more.')
        }
        confirmLabel={translate('Delete')}
        danger
        busy={deleting.isPending}
        onConfirm={() => deleting.mutate()}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
