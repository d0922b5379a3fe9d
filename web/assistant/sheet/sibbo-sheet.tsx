import { MessageSquarePlus, Shirt, X } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useMatch } from 'react-router';
import type { SibboStatus } from '#shared/records/sibbo.ts';
import { inEnglish } from '#shared/words.ts';
import { isLetter } from '#web/foundation/compose/takes-typing.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboWardrobe } from '../figure/wardrobe.tsx';
import { useMascotOutfit, useSibboCalm } from '../figure/wearing.ts';
import { SibboAgentChat } from '../talk/agent-chat.tsx';
import { createChatSession } from '../talk/chat-session.ts';
import type { SibboPlace } from '../talk/place.ts';
import style from './sibbo-sheet.module.css';
import { Stage } from './stage.tsx';

type SibboSheetProps = {
  status: SibboStatus;
  place: SibboPlace | null;
  inCall: boolean;
  onClose: () => void;
};

/** Where one talks with Sibbo. On wide windows it stands beside the page, which stays in sight. */
export function SibboSheet({ onClose, ...sheet }: SibboSheetProps) {
  const titleId = useId();
  const isPhone = usePhoneLayout();
  return (
    <Modal open lightly beside={!isPhone} onDismiss={onClose} labelledBy={titleId} className={style.dialog}>
      <Content {...sheet} titleId={titleId} onClose={onClose} />
    </Modal>
  );
}

function Content({ status, place, inCall, onClose, titleId }: SibboSheetProps & { titleId: string }) {
  const { user, membership } = useMe().me;
  const [session] = useState(() =>
    createChatSession({ userId: user.id, membershipId: membership?.id ?? '' }, place),
  );
  const state = useStore(session.state);
  const [isDressing, setDressing] = useState(false);
  const [isRecording, setRecording] = useState(false);
  const { outfit } = useMascotOutfit(user.id);
  const isCalm = useSibboCalm();
  const ticketId = useMatch('/app/tickets/:id')?.params.id ?? null;
  const heading = useRef<HTMLHeadingElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const focusHead = () => heading.current?.focus({ preventScroll: true });

  useEffect(() => {
    const { current } = heading;
    current?.focus({ preventScroll: true });
    // Whoever begins to type asks.
    const type = (event: KeyboardEvent) => {
      if (isLetter(event)) box.current?.focus({ preventScroll: true });
    };
    current?.addEventListener('keydown', type);
    return () => current?.removeEventListener('keydown', type);
  }, []);

  const { length: turns } = state.turns;
  useEffect(() => {
    // The newest stands first. Whoever is writing on a card keeps it in sight.
    const isOnCard = document.activeElement?.matches('li textarea') ?? false;
    if (turns > 0 && !isOnCard) body.current?.scrollTo({ top: 0 });
  }, [turns]);

  const hasTurns = turns > 0 && !isDressing;
  return (
    <div className={style.sheet}>
      <i className={style.grip} aria-hidden="true" />
      <header className={style.head}>
        <h2 id={titleId} ref={heading} tabIndex={-1}>
          {isDressing ? translate('Dress up Sibbo') : inEnglish('Sibbo')}
        </h2>
        {hasTurns && (
          <IconButton
            label={translate('New chat')}
            icon={<MessageSquarePlus />}
            disabled={state.isAsking}
            onClick={() => {
              session.startNew();
              focusHead();
            }}
          />
        )}
        {!isDressing && (
          <IconButton
            label={translate('Dress up Sibbo')}
            icon={<Shirt />}
            onClick={() => {
              setDressing(true);
              focusHead();
            }}
          />
        )}
        <IconButton label={inEnglish('Close')} icon={<X />} onClick={onClose} />
      </header>
      <div ref={body} className={style.body}>
        <div className={classes(style.stage, hasTurns && style.small)}>
          <Stage
            {...{ state, inCall, isDressing, isRecording, isCalm, outfit }}
            userId={user.id}
            vavado={status.vavado}
            size={hasTurns ? 48 : 132}
          />
        </div>
        {isDressing ? (
          <SibboWardrobe
            userId={user.id}
            {...{ outfit, isCalm }}
            onDone={() => {
              setDressing(false);
              focusHead();
            }}
          />
        ) : (
          <SibboAgentChat
            {...{ session, box, place, ticketId, inCall, onClose }}
            abilities={status.abilities}
            onRecording={setRecording}
            onFocusHead={focusHead}
          />
        )}
      </div>
    </div>
  );
}
