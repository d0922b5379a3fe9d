/*
 * Draws what a locked phone shows when there is no call to draw, while it connects and once it has
 * ended. LockedCall puts the exported badge and unlock button into a modal that stays open, so
 * unlocking is the one action it offers.
 */
import { Lock } from 'lucide-react';
import { useId } from 'react';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import style from './phone.module.css';

export const PhoneLocked = () => (
  <Badge>
    <Lock />
    {translate('Phone locked')}
  </Badge>
);

export const UnlockButton = () => (
  <Button variant="secondary" onClick={calls.unlock}>
    {translate('Unlock to open Halvo Varno')}
  </Button>
);

/**
 * The modal is open for as long as it is rendered, so a request to dismiss it must have no effect
 * here.
 */
const stay = () => {};

/** Over a locked phone, before the call is there and after it. Nothing else of the app may show there. */
export function LockedCall({ isConnecting }: { isConnecting: boolean }) {
  const titleId = useId();
  return (
    <Modal open onDismiss={stay} labelledBy={titleId} className={style.locked}>
      <div data-theme="ink" className={style.over}>
        <h2 id={titleId} className={text.hidden}>
          {translate('Call|noun')}
        </h2>
        <PhoneLocked />
        <p role="status">{isConnecting ? translate('Connecting…') : translate('Call ended')}</p>
        <UnlockButton />
      </div>
    </Modal>
  );
}
