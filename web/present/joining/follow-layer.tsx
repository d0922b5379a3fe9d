import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { WindowLayer } from '#web/foundation/ui/window-layer.tsx';
import { translate } from '#web/foundation/words.ts';
import type { Handover } from '../handover.ts';
import style from './follow-layer.module.css';
import { Presentation } from './guest-page.tsx';

type FollowLayerProps = { linkKey: string; handover: Handover; onClose: () => void };

/** Its ways back lead to a page of the app, which is there once this is closed. */
export function FollowLayer({ linkKey, handover: given, onClose }: FollowLayerProps) {
  const [handover, setHandover] = useState<Handover | null>(given);
  const { key } = useLocation();
  const [openedAt] = useState(key);
  useEffect(() => {
    if (key !== openedAt) onClose();
  }, [key, openedAt, onClose]);
  return (
    // Nobody leaves by a key that they meant for something else.
    <WindowLayer label={translate('Presentation')} className={style.layer} onLeave={() => {}}>
      <Presentation linkKey={linkKey} handover={handover} onHandover={setHandover} />
    </WindowLayer>
  );
}
