/*
 * Lists the person's notifications, with a button that marks all of them read while at least one
 * is unread. A row takes its words from `newsWords` and the name beside its avatar from `teller`.
 * Clicking it marks that piece of news read and goes to what it tells of.
 */
import { useNavigate } from 'react-router';
import type { NotificationLine } from '#shared/records/notifications.ts';
import { notificationTarget } from '#shared/vocabulary/paths.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { useLeftRow } from '#web/foundation/left-row.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { markNewsRead } from '#web/notifications/public/queries.ts';
import { Section } from '../rows/section.tsx';
import style from './my-work.module.css';
import { newsWords, type Piece, teller } from './news-words.ts';

/** What somebody said to the person or gave them. */
export function NewsSection({ news }: { news: readonly NotificationLine[] }) {
  const markingAll = useAction(() => markNewsRead({ all: true }));
  return (
    <Section
      title={translate('Mentions, replies and assignments')}
      action={
        news.some(({ read }) => !read) && (
          <Button variant="ghost" size="sm" busy={markingAll.isPending} onClick={() => markingAll.mutate()}>
            {translate('Mark all read')}
          </Button>
        )
      }
      items={news}
      keyOf={({ id }) => id}
      row={(item) => <NewsRow item={item} />}
      empty={translate(
        'When someone @mentions you, replies to your thread or assigns you a ticket, it shows here.',
      )}
    />
  );
}

/**
 * Drawn as a button and not as a link, since a click does more than go somewhere and some news has
 * nowhere to lead.
 */
function NewsRow({ item }: { item: NotificationLine }) {
  const { id, read, at, actor } = item;
  const navigate = useNavigate();
  const { leave } = useLeftRow();
  const { line, snippet } = newsWords(item);
  // If the teller is not a person, the avatar gets null for the membership, even where the news
  // has an actor. The actor still serves as its seed.
  const { name, isPerson } = teller(item);
  return (
    <button
      type="button"
      id={`news-${id}`}
      className={classes(panel.row, !read && style.unread)}
      onClick={({ currentTarget }) => {
        // Whoever goes there does not wait for it.
        if (!read) markNewsRead({ ids: [id] }).catch(() => {});
        // Worked out after the marking, so news without a target is marked read by a click as well
        // and the page stays where it is.
        const target = notificationTarget(item);
        if (!target) return;
        // Has to come before `navigate`, while the row is still on the page.
        leave(currentTarget);
        void navigate(target);
      }}
    >
      <PersonAvatar
        membershipId={isPerson ? actor?.membershipId : null}
        name={name}
        size={36}
        {...(actor && { seed: actor.membershipId })}
      />
      <span className={panel.text}>
        <span className={style.news}>
          {line.map((piece, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- nothing but its place tells a piece from the others
            <PieceOfLine key={place} piece={piece} isFirst={place === 0} />
          ))}
        </span>
        {snippet && (
          <small dir="auto" className={text.clip}>
            {snippet}
          </small>
        )}
      </span>
      <Ago time={at} />
      {read ? (
        <i className={style.mark} />
      ) : (
        <i role="img" aria-label={translate('Unread')} className={controls.unread} />
      )}
    </button>
  );
}

/**
 * The pieces come without spaces at their ends, so a space goes before each but the first: bold
 * "Ann", then "mentioned you in", then bold "#general" read as one sentence.
 */
function PieceOfLine({ piece, isFirst }: { piece: Piece; isFirst: boolean }) {
  return (
    <>
      {!isFirst && ' '}
      {typeof piece === 'string' ? piece : <b dir="auto">{piece.bold}</b>}
    </>
  );
}
