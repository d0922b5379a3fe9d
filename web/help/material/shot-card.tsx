/*
 * Draws a screenshot with its title and steps, and opens it larger in a modal when pressed. The
 * width of the window chooses between the phone and the desktop picture, and that one source feeds
 * the small picture, the record of failures and the enlarged view. When a picture cannot load, its
 * button goes but the title and steps stay.
 */
import { X, ZoomIn } from 'lucide-react';
import { useId, useState } from 'react';
import type { HelpShot } from '#shared/records/help.ts';
import { useMediaQuery } from '#web/foundation/look/media-query.ts';
import text from '#web/foundation/look/text.module.css';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './material.module.css';

/** Pictures of narrow screens are shown there. */
const usePhoneWidth = (): boolean => useMediaQuery('(max-width: 640px)');

/** A picture of the screen, and the steps below it. */
export function ShotCard({ shot: { title, desktop, phone, steps } }: { shot: HelpShot }) {
  // Evaluated on each render, so crossing 640px swaps the picture, also in an open enlarged view.
  const source = usePhoneWidth() ? phone : desktop;
  // Keeps the address that failed, not just a yes or no. If the phone picture fails and the window
  // is widened, the desktop one no longer equals it and gets its own try.
  const [failed, setFailed] = useState<string>();
  const [isZoomed, setZoomed] = useState(false);
  return (
    <figure className={style.shot}>
      <figcaption>{title}</figcaption>
      {failed !== source && (
        <button
          type="button"
          aria-label={translate('Enlarge the picture: {title}', { title })}
          onClick={() => setZoomed(true)}
        >
          <img
            src={source}
            alt={translate('Screenshot: {title}', { title })}
            loading="lazy"
            onError={() => setFailed(source)}
          />
          <ZoomIn />
        </button>
      )}
      {steps.length > 0 && (
        <ol>
          {steps.map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      )}
      {isZoomed && <ShotZoom title={title} src={source} onClose={() => setZoomed(false)} />}
    </figure>
  );
}

type ShotZoomProps = { title: string; src: string; onClose: () => void };

/**
 * The hidden heading names the modal for screen readers.
 */
export function ShotZoom({ title, src, onClose }: ShotZoomProps) {
  const titleId = useId();
  return (
    <Modal open onDismiss={onClose} lightly labelledBy={titleId} className={style.zoom}>
      <h2 id={titleId} className={text.hidden}>
        {title}
      </h2>
      <img src={src} alt={translate('Screenshot: {title}', { title })} />
      <IconButton icon={<X />} label={translate('Close picture')} onClick={onClose} />
    </Modal>
  );
}
