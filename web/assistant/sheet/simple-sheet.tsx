/*
 * Renders the sheet for the Sibbo that only talks: one session feeds both the chat and the
 * figure's stage above it. While the person dresses the figure, the frame shows the wardrobe in
 * place of the chat, and the session keeps its turns because it is held here and not in the chat.
 */
import { useState } from 'react';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { SibboSimpleChat } from '../talk/simple-chat.tsx';
import { createSimpleSession } from '../talk/simple-session.ts';
import { SheetFrame, type SheetProps, useSheetRefs } from './sheet-frame.tsx';

/** A talk with Sibbo who only talks. */
export function SimpleSheet({ status, place, inCall, onClose, titleId }: SheetProps) {
  const membershipId = useMe().me.membership?.id ?? '';
  // Made on mount only: a later change of place or membership does not make a new session.
  const [session] = useState(() => createSimpleSession(membershipId, place));
  const { turns, isAsking, error } = useStore(session.state);
  const [isDressing, setDressing] = useState(false);
  const [isRecording, setRecording] = useState(false);
  const refs = useSheetRefs();
  // Undefined until Sibbo has answered, and the stage then picks a face without it.
  const latest = turns.findLast((turn) => turn.from === 'sibbo');
  return (
    <SheetFrame
      {...{ refs, titleId, isDressing, onClose }}
      onDress={setDressing}
      size={132}
      stage={{
        vavado: status.vavado,
        inCall,
        isRecording,
        isThinking: isAsking,
        hasFailed: error !== null,
        latest: latest?.answer,
      }}
    >
      <SibboSimpleChat
        {...{ session, place, inCall, onClose }}
        box={refs.box}
        onRecording={setRecording}
        onFocusHead={refs.focusHead}
      />
    </SheetFrame>
  );
}
