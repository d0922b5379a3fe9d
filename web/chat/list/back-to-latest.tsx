import { ArrowDown } from 'lucide-react';
import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { countText } from '#web/foundation/format.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { messageElementId } from '../rows/scroll-to-message.ts';
import style from './messages.module.css';

type BackToLatestProps = {
  /** It counts from its end. */
  scroller: RefObject<HTMLElement | null>;
  /** Whether new messages come into view by themselves. */
  isAtEnd: RefObject<boolean>;
  messages: readonly ChatMessage[];
  /** Loads the newest messages, where an older stretch is shown. */
  onLatest?: (() => void) | undefined;
};

/** For whoever reads further up: how many messages came meanwhile, and the way back to the newest one. */
export function BackToLatest({ scroller, isAtEnd, messages, onLatest }: BackToLatestProps) {
  const ownId = useMe().me.membership?.id;
  const newest = messages.at(-1);
  /** The newest message at the moment when they went up, if only a little: what comes then is out of sight. */
  const [leftAt, setLeftAt] = useState<number | null>(null);
  const [isFar, setIsFar] = useState(false);

  const look = useEffectEvent((list: HTMLElement) => {
    const isThere = isAtEnd.current;
    setLeftAt((seq) => (isThere ? null : (seq ?? newest?.seq ?? 0)));
    // Once offered it stays until they are back, and does not come and go as they read.
    setIsFar((wasFar) => !isThere && (wasFar || list.scrollTop < -list.clientHeight));
  });
  useEffect(() => {
    const list = scroller.current;
    if (!list) return undefined;
    const follow = () => look(list);
    list.addEventListener('scroll', follow, { passive: true });
    return () => list.removeEventListener('scroll', follow);
  }, [scroller]);

  const news =
    leftAt === null || onLatest
      ? 0
      : messages.filter(({ seq, author }) => seq > leftAt && author?.membershipId !== ownId).length;
  if (!isFar && news === 0 && !onLatest) return null;
  return (
    <div className={style.latest}>
      <Button
        variant="secondary"
        size="sm"
        icon={<ArrowDown />}
        onClick={() => {
          if (onLatest) {
            onLatest();
            return;
          }
          scroller.current?.scrollTo({ top: 0 });
          // The button goes, and the keys go on from where it led.
          if (newest) document.getElementById(messageElementId(newest.id))?.focus({ preventScroll: true });
        }}
      >
        {translate('Jump to latest')}
        {news > 0 && (
          <span role="img" aria-label={translate('{n} unread', { n: news })} className={controls.count}>
            {countText(news)}
          </span>
        )}
      </Button>
    </div>
  );
}
