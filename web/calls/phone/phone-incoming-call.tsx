/*
 * Fills the phone with a ringing call: who calls, from where, and the keys to decline or accept.
 * PhoneIncomingCall makes the title id for the modal and hands it to Ringing, whose heading
 * carries it. Both keys go to the calls store, and nothing here closes the modal: it goes when its
 * parent no longer renders it.
 */
import { Phone, PhoneOff } from 'lucide-react';
import { useId, useRef } from 'react';
import type { Call } from '#shared/records/calls.ts';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { useKeptFocus } from '#web/foundation/ui/use-kept-focus.ts';
import { translate } from '#web/foundation/words.ts';
import { callerOf } from '../ringing/ringing-card.tsx';
import { CallKey } from '../screen/call-key.tsx';
import { callTileColours } from '../screen/colours.ts';
import { calls } from '../store/calls.ts';
import style from './phone.module.css';

/**
 * Dismissing the modal neither declines the call nor hides it.
 */
const stay = () => {};

/** A call rings over the whole phone, as phones do. */
export function PhoneIncomingCall({ call }: { call: Call }) {
  const titleId = useId();
  return (
    <Modal open onDismiss={stay} labelledBy={titleId} className={style.full}>
      <Ringing call={call} titleId={titleId} />
    </Modal>
  );
}

function Ringing({ call, titleId }: { call: Call; titleId: string }) {
  // The whole card takes the focus. Its tabIndex of -1 allows that without making it a stop for
  // the Tab key.
  const content = useRef<HTMLDivElement>(null);
  // Not at "Accept": whoever has a keyboard would answer with their next space.
  useKeptFocus(content);
  const { membershipId, name: from } = callerOf(call);
  // An empty title names no place, and one equal to the caller's name adds nothing. For a caller
  // Ana, the title "Ana" gives "Calling you…" and "Design" gives "Calling in Design".
  const isElsewhere = call.title !== '' && call.title !== from;
  return (
    <div
      ref={content}
      tabIndex={-1}
      role="alertdialog"
      aria-live="assertive"
      aria-label={translate('{from} is calling', { from })}
      data-theme="ink"
      className={style.incoming}
      style={callTileColours(membershipId || call.conversationId)}
    >
      <header>
        <p>{translate('Halvo Varno call')}</p>
        <h2 id={titleId} dir="auto">
          {from}
        </h2>
        <p>
          {isElsewhere ? translate('Calling in {where}', { where: call.title }) : translate('Calling you…')}
        </p>
      </header>
      <PersonAvatar membershipId={membershipId} name={from} size={172} className={style.rings} />
      <footer>
        <CallKey
          label={translate('Decline')}
          word={translate('Decline')}
          tone="end"
          icon={<PhoneOff />}
          onPress={() => calls.decline()}
        />
        <CallKey
          label={translate('Accept')}
          word={translate('Accept')}
          tone="accept"
          icon={<Phone />}
          onPress={() => void calls.accept()}
        />
      </footer>
    </div>
  );
}
