/*
 * Shows a chat message about a presentation as a card, and lets the reader join it or, where the
 * card carries a file, go on presenting. Joining asks the server for a viewer's key first, and
 * only then chooses where the slides open. A refusal can also change the card itself, as a
 * presentation that is gone is shown as ended.
 */
import { useMutation } from '@tanstack/react-query';
import { Presentation } from 'lucide-react';
import { useNavigate } from 'react-router';
import type { PresentationCard } from '#shared/records/presentations.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { ApiError } from '#web/foundation/api.ts';
import { callStore } from '#web/foundation/call-state.ts';
import card from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { followed } from '../followed.ts';
import type { Handover } from '../handover.ts';
import { goOnPresenting } from '../presented.ts';
import { becomeViewer } from '../queries.ts';

/** Somebody presents, and asks whoever reads this to follow. */
export function PresentationCardView({ message, card: about }: CardProps<PresentationCard>) {
  const { id, live, title, file } = about;
  const navigate = useNavigate();
  const joining = useMutation({
    mutationFn: () => becomeViewer(id),
    onSuccess: ({ key, name, join }) => {
      const handover: Handover = { name, join, back: `/app/chat/${message.conversationId}` };
      const { phase, parked } = callStore.get();
      // Only without any call, running or parked, does the presentation get a page of its own.
      // Otherwise it goes into the followed store and the person stays on the screen where they
      // are.
      if (phase === 'idle' && !parked) return navigate(`/p/${key}`, { state: handover });
      followed.set({ linkKey: key, handover });
      return undefined;
    },
  });
  const { error } = joining;
  // A 404 is no error to the reader: the card turns to "Ended" and loses its buttons, even while
  // its own live still says true. Other errors leave the card live, so joining can be tried again.
  const isGone = error instanceof ApiError && error.status === 404;
  const isLive = live && !isGone;
  // A reminder is told from an invitation only by the bell its text starts with, so whatever
  // writes these messages has to keep that sign.
  const isReminder = message.text.startsWith('🔔');
  return (
    <section
      aria-label={translate('Meeting: {title}', { title })}
      className={classes(card.card, card.event, isLive && card.live)}
    >
      <Presentation />
      <p>
        <span dir="auto">{message.author?.name ?? translate('Someone')}</span>{' '}
        {isReminder ? translate('is waiting for you in the meeting') : translate('is hosting a meeting')}
      </p>
      <p className={card.status}>
        {isLive && <i aria-hidden="true" />}
        <span>
          {isLive ? translate('Live now') : translate('Ended')}
          {' · '}
          <bdi>{title}</bdi>
        </span>
      </p>
      {error && !isGone && (
        <Notice kind="error">
          {error instanceof ApiError && error.status > 0
            ? error.message
            : translate('Could not join. Try again.')}
        </Notice>
      )}
      {isLive && file && (
        <Button size="sm" onClick={() => goOnPresenting(id, file)}>
          {translate('Go on presenting')}
        </Button>
      )}
      {isLive && !file && (
        <Button size="sm" busy={joining.isPending} onClick={() => joining.mutate()}>
          {translate('Join presentation')}
        </Button>
      )}
    </section>
  );
}
