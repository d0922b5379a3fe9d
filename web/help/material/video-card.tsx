/*
 * Shows a tutorial as a poster with its title and length, and puts the player in the same place
 * once pressed. VideoCard holds that switch and tells its parent through onPlay, while Film exists
 * only from then on, so no video element is made for a tutorial nobody started.
 */
import { CircleCheck, Play } from 'lucide-react';
import { useState } from 'react';
import { LANGUAGE_NAMES } from '#shared/languages.ts';
import type { TutorialVideo } from '#shared/records/help.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './material.module.css';

type VideoCardProps = { video: TutorialVideo; watched?: boolean; onPlay?: () => void };

/**
 * The lower limit keeps a short film from reading as 0 min.
 */
export const videoMinutes = (seconds: number): number => Math.max(1, Math.round(seconds / 60));

/** A film that begins in its place when it is pressed. */
export function VideoCard({ video, watched = false, onPlay }: VideoCardProps) {
  const { title, seconds, poster } = video;
  // Never set back to false here: once started, the player stays until the card unmounts.
  const [isPlaying, setPlaying] = useState(false);
  // A poster that fails is taken out, and the button keeps its play icon and label.
  const [hasPoster, setHasPoster] = useState(true);
  if (isPlaying) return <Film video={video} />;
  const label = translate('Watch the tutorial: {title}', { title });
  // Shared by the poster button and the text link, so either way the parent hears of it.
  const play = () => {
    setPlaying(true);
    onPlay?.();
  };
  return (
    <div className={style.video}>
      <button type="button" aria-label={label} onClick={play}>
        {hasPoster && <img src={poster} alt="" onError={() => setHasPoster(false)} />}
        <span>
          <Play />
        </span>
      </button>
      <p>
        <b>{title}</b>
        <small>
          {watched && (
            <span role="img" aria-label={translate('Watched')} title={translate('Watched')}>
              <CircleCheck />
            </span>
          )}
          {translate('{n} min', { n: videoMinutes(seconds) })}
          {' · '}
          <button type="button" className={classes(text.link, text.small)} onClick={play}>
            {translate('Watch the tutorial')}
          </button>
        </small>
      </p>
    </div>
  );
}

/**
 * A video without a language is taken as English, for both the caption track's code and its label.
 */
function Film({ video: { title, poster, src, captions, language = 'en' } }: { video: TutorialVideo }) {
  const [hasFailed, setFailed] = useState(false);
  // Set on the video and on its source, because an error in loading a source element fires there
  // and does not bubble up.
  const fail = () => setFailed(true);
  return (
    <div className={style.video}>
      <video
        // Whoever pressed play goes on with the keys of the player.
        ref={(player) => player?.focus({ preventScroll: true })}
        aria-label={title}
        poster={poster}
        controls
        autoPlay
        playsInline
        preload="metadata"
        crossOrigin="anonymous"
        onError={fail}
      >
        <source src={src} type="video/mp4" onError={fail} />
        <track
          src={captions}
          kind="captions"
          srcLang={language}
          label={LANGUAGE_NAMES[language].own}
          default
        />
      </video>
      {hasFailed && <p role="alert">{translate('The video could not be loaded right now.')}</p>}
    </div>
  );
}
