import { useMutation } from '@tanstack/react-query';
import { ArrowUp } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { findFirstNew } from '../data/first-new.ts';
import { messageElementId } from '../rows/scroll-to-message.ts';
import style from './messages.module.css';
import type { Visit } from './use-visit.ts';

type ToFirstNewProps = {
  scroller: RefObject<HTMLElement | null>;
  conversationId: string;
  visit: Visit;
  /** The first of the loaded messages that is new to the reader. */
  first: ChatMessage;
  /** There may be others before it. */
  isCutOff: boolean;
  onFound: (message: ChatMessage, isLoaded: boolean) => void;
};

/**
 * For whoever finds more new messages than the screen shows: the way to the first one, until they were there. To what comes while
 * they read further up leads the way to the latest.
 */
export function ToFirstNew({ scroller, conversationId, visit, first, isCutOff, onFound }: ToFirstNewProps) {
  const ownId = useMe().me.membership?.id;
  const [isAbove, setAbove] = useState(false);
  const { wasAtFirst, noteFirst, readSeq } = visit;
  useEffect(() => {
    const row = document.getElementById(messageElementId(first.id));
    const list = scroller.current;
    if (isCutOff || wasAtFirst || !row || !list) return undefined;
    const look = () => setAbove(row.getBoundingClientRect().top < list.getBoundingClientRect().top);
    const watcher = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) noteFirst();
        else look();
      },
      { root: list },
    );
    watcher.observe(row);
    // Whoever goes to the latest at once passes it by unseen.
    const lookAtEnd = () => {
      if (list.scrollTop > -1) look();
    };
    list.addEventListener('scroll', lookAtEnd, { passive: true });
    return () => {
      watcher.disconnect();
      list.removeEventListener('scroll', lookAtEnd);
    };
  }, [scroller, first.id, isCutOff, wasAtFirst, noteFirst]);

  const arrive: typeof onFound = (message, isLoaded) => {
    // It may be a while until the browser tells that a message far back is on the screen.
    noteFirst();
    onFound(message, isLoaded);
  };
  const going = useMutation({
    mutationFn: () => findFirstNew(conversationId, readSeq, ownId),
    onSuccess: (found) => found && arrive(found.message, found.isLoaded),
    onError: useFailureToast(),
  });
  // Whoever comes back from elsewhere in the conversation finds the end alone, and may want to go on there.
  if (!isCutOff && (wasAtFirst || !isAbove)) return null;
  return (
    <div className={style.first}>
      <Button
        variant="secondary"
        size="sm"
        icon={<ArrowUp />}
        busy={going.isPending}
        onClick={() => (isCutOff ? going.mutate() : arrive(first, true))}
      >
        {translate('Jump to first new message')}
      </Button>
    </div>
  );
}
