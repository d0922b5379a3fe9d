import { useEffect } from 'react';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { MeetingTalk } from '../live/meeting-talk.tsx';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import style from './audience.module.css';
import { roomIsBusy, useRoom } from './use-room.ts';

/** What everybody in the room writes to each other. */
export function ChatBox({ session }: { session: PresenterSession }) {
  const { audience } = session;
  const unread = useStorePart(audience.store, ({ unread }) => unread);
  const { hasLive, isJoined, isLost } = useRoom(session);
  useEffect(() => audience.seeChat(), [audience]);
  return (
    <section aria-label={translate('Meeting chat')} className={style.box}>
      <h3>
        {translate('Chat')} {unread > 0 && <span className={controls.count}>{unread}</span>}
      </h3>
      {isJoined && (
        <div className={style.chat}>
          <Talk session={session} />
        </div>
      )}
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
  const words = audience.words();
  return (
    <MeetingTalk
      lines={lines}
      words={useStore(words).text}
      onWords={(text) => words.set({ text })}
      onSend={audience.sendWords}
    />
  );
}
