/*
 * Shows the meeting chat to the presenter, and a shortcut to it while new lines are unseen. Both
 * read the same audience store. Talk watches its own form and reports through seeChat when it
 * comes into sight, which sets the unread count to 0 and stops it from growing; once the form is
 * out of sight, new lines count again and UnseenLine appears.
 */
import { MessageCircle } from 'lucide-react';
import { useEffect, useRef } from 'react';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { MeetingTalk } from '../live/meeting-talk.tsx';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import style from './audience.module.css';
import { roomIsBusy, useRoom } from './use-room.ts';

/**
 * Ties the shortcut to the section, which it looks up in the page by this id.
 */
const CHAT_ID = 'presenter-chat';

/** The newest line stands right above the form, and may be below the edge of the column. */
function whileInSight(form: Element, see: () => () => void): () => void {
  // Set exactly while the form counts as in sight. Two reports of the same kind in a row therefore
  // call `see` or `leave` once, which keeps the audience's count of visible chats even.
  let leave: (() => void) | null = null;
  const look = (isInSight: boolean) => {
    if (isInSight) leave ??= see();
    else {
      leave?.();
      leave = null;
    }
  };
  // Several reports can arrive together, and the last one is the newest.
  const observer = new IntersectionObserver((seen) => look(seen.at(-1)?.isIntersecting === true), {
    threshold: 0.9,
  });
  observer.observe(form);
  return () => {
    observer.disconnect();
    // No report comes after disconnecting, so leaving is told by hand. Otherwise the chat would
    // count as seen for good, and later lines would not be unread.
    look(false);
  };
}

/** The newest line, for as long as the chat is out of sight. It leads there. */
export function UnseenLine({ session: { audience } }: { session: PresenterSession }) {
  const unread = useStorePart(audience.store, ({ unread }) => unread);
  const newest = useStorePart(audience.store, ({ lines }) => lines.at(-1));
  if (unread === 0 || !newest) return null;
  const goThere = () => {
    const chat = document.getElementById(CHAT_ID);
    chat?.scrollIntoView({ block: 'end' });
    // The line before has already scrolled the chat into place, and focusing must not move it
    // again.
    chat?.querySelector('input')?.focus({ preventScroll: true });
  };
  return (
    <button
      type="button"
      aria-label={translate('Chat, {n} new', { n: unread })}
      className={style.unseen}
      onClick={goThere}
    >
      <MessageCircle />
      <span className={text.clip}>
        <b dir="auto">{newest.name || translate('Guest')}</b> <span dir="auto">{newest.text}</span>
      </span>
      <span className={controls.count}>{unread}</span>
    </button>
  );
}

/** What everybody in the room writes to each other. */
export function ChatBox({ session }: { session: PresenterSession }) {
  const unread = useStorePart(session.audience.store, ({ unread }) => unread);
  // The conversation is shown only while the room is joined. A lost room and a server without live
  // sharing each get their own words instead.
  const { hasLive, isJoined, isLost } = useRoom(session);
  return (
    <section id={CHAT_ID} aria-label={translate('Meeting chat')} className={style.box}>
      <h3>
        {translate('Chat')} {unread > 0 && <span className={controls.count}>{unread}</span>}
      </h3>
      {isJoined && <Talk session={session} />}
      {isLost && <p className={text.small}>{roomIsBusy()}</p>}
      {!hasLive && (
        <p className={text.small}>
          {translate("Chat needs live sharing, which isn't set up on this server.")}
        </p>
      )}
    </section>
  );
}

function Talk({ session: { audience } }: { session: PresenterSession }) {
  const lines = useStorePart(audience.store, ({ lines }) => lines);
  // Asked for at each render, because the store's key holds the presentation's id, which may not
  // be known yet.
  const words = audience.words();
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The form is drawn by MeetingTalk, so it is looked up inside the wrapper. When Talk goes
    // away, the cleanup also tells the audience that the chat is out of sight.
    const form = place.current?.querySelector('form');
    return form ? whileInSight(form, audience.seeChat) : undefined;
  }, [audience]);
  return (
    <div ref={place} className={style.chat}>
      <MeetingTalk
        lines={lines}
        words={useStore(words).text}
        onWords={(text) => words.set({ text })}
        onSend={audience.sendWords}
      />
    </div>
  );
}
