/*
 * Draws the team's own discussion of a ticket, either as the main column or as a section beside
 * the conversation. A link to #discussion scrolls here and puts the focus into the text field. The
 * discussion itself is loaded on demand, so the frame and its heading can be there before the
 * field is.
 */
import { UsersRound } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { dropAreaMark } from '#web/files/public/sending/drop-area.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './team-discussion.module.css';

/** The ticket itself is there first. */
const TicketDiscussion = onDemand(
  async () => (await import('#web/chat/public/ticket-discussion.tsx')).TicketDiscussion,
  <SkeletonRows rows={1} />,
);

type TeamDiscussionProps = {
  ticketId: string;
  /** Nobody outside the team has a part in the ticket: what the team says is all there is. */
  isMain?: boolean;
};

export function TeamDiscussion({ ticketId, isMain = false }: TeamDiscussionProps) {
  // The router gives each navigation a new key. Following #discussion twice leaves the hash the
  // same, but the two keys differ and the effect runs again.
  const { hash, key } = useLocation();
  /** Each link to it counts, also one that is followed again. */
  const asked = hash === '#discussion' ? key : null;
  const section = useRef<HTMLElement>(null);
  useEffect(() => {
    if (asked === null) return undefined;
    // Waits for the next frame before it scrolls. A field that has not been loaded by then is
    // passed over; autoFocus below hands the same wish to the discussion. preventScroll keeps the
    // section's upper edge where scrollIntoView put it.
    const frame = requestAnimationFrame(() => {
      section.current?.scrollIntoView({ block: 'start' });
      section.current?.querySelector('textarea')?.focus({ preventScroll: true });
    });
    // Leaving or following another link before that frame drops the pending jump.
    return () => cancelAnimationFrame(frame);
  }, [asked]);
  return (
    <section
      ref={section}
      id="discussion"
      className={classes(style.discussion, isMain && panel.panel)}
      {...dropAreaMark}
    >
      <header>
        <h2>
          <UsersRound />
          {translate('Team discussion')}
        </h2>
        <p>
          {translate(
            'Only your team sees this. Ask someone with @, note decisions; it is also where a shared ticket card opens.',
          )}
        </p>
      </header>
      <TicketDiscussion ticketId={ticketId} embedded autoFocus={asked !== null} />
    </section>
  );
}
