/*
 * Draws a GIF at a limited size, either moving or as a still picture with a play button. The
 * choice is made when it mounts, and a press on the button turns it to moving for as long as it
 * stays mounted.
 */
import { Play } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import type { ChatGif } from '#shared/records/chat.ts';
import { prefersReducedMotion } from '#web/foundation/look/reduced-motion.ts';
import { translate } from '#web/foundation/words.ts';
import style from './gif-view.module.css';

const MOST_WIDTH = 280;
const MOST_HEIGHT = 220;

/** A GIF in a message. For those who want stillness it moves only when they ask for it. */
export function GifView({ gif }: { gif: ChatGif }) {
  const { title, url, still, width, height } = gif;
  // Without a still picture there is nothing to show at rest, so such a GIF moves even for those
  // who prefer less motion.
  const [isMoving, setMoving] = useState(() => !still || !prefersReducedMotion());
  const label = title ? translate('GIF: {title}', { title }) : translate('GIF');
  // The widest that fits both limits: 400 by 200 gives min(280, 440) = 280, and 200 by 400 gives
  // min(280, 110) = 110. The height follows from aspectRatio.
  const size = Math.round(Math.min(MOST_WIDTH, (width / height) * MOST_HEIGHT));
  const picture = { loading: 'lazy', decoding: 'async', referrerPolicy: 'no-referrer' } as const;
  return (
    <figure
      className={style.gif}
      style={{ '--width': `${size}px`, aspectRatio: `${width} / ${height}` } as CSSProperties}
    >
      {isMoving || !still ? (
        <img src={url} alt={label} {...picture} />
      ) : (
        <button
          type="button"
          aria-label={translate('Play {label}', { label })}
          onClick={() => setMoving(true)}
        >
          <img src={still} alt="" {...picture} />
          <Play />
        </button>
      )}
      <span aria-hidden="true">{translate('GIF')}</span>
    </figure>
  );
}
