/*
 * Suggests full screen above the board until somebody closes the tip, which is then remembered on
 * the device.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './board-screen.module.css';

const fullScreenTipKey = 'lumra.fsTip';

export function FullScreenTip({ onFullScreen }: { onFullScreen: () => void }) {
  // Read once when the tip mounts. Anything but 'off', a missing value included, shows it.
  const [isWanted, setIsWanted] = useState(() => readFromDevice(fullScreenTipKey) !== 'off');
  if (!isWanted) return null;
  // Just the cross stores the refusal; going to full screen from here does not, so the tip can
  // come back afterwards.
  const close = () => {
    keepOnDevice(fullScreenTipKey, 'off');
    setIsWanted(false);
  };
  return (
    <div className={style.tip}>
      <span>{translate('For the most room, use full screen.')}</span>
      <Button variant="secondary" size="sm" onClick={onFullScreen}>
        {translate('Full screen')}
      </Button>
      <IconButton size="sm" label={translate('Close')} icon={<X />} onClick={close} />
    </div>
  );
}
