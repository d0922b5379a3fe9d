/*
 * Offers the tutorials in two forms, by the client's mode: in the app a line with their number and
 * a link to their own page, on the web the playable videos grouped by series. The list comes from
 * the parent or is loaded here, and with no videos the card draws nothing.
 */
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import type { TutorialList } from '#shared/records/help.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import type { HelpClient } from '../queries.ts';
import style from './material.module.css';
import { VideoCard } from './video-card.tsx';

type TutorialsCardProps = {
  api: HelpClient;
  /** Loaded already; otherwise the card loads it. */
  list?: TutorialList;
};

/** The way to the tutorials in the app, and the tutorials themselves for visitors. Nothing while there is none. */
export function TutorialsCard({ api, list }: TutorialsCardProps) {
  const [loaded, setLoaded] = useState<TutorialList>();
  // The effect depends on this boolean, not on the list itself, so a parent that passes a new but
  // equal list does not run it again.
  const isGiven = list !== undefined;
  useEffect(() => {
    // Nobody misses them when they do not come.
    if (!isGiven) api.videos().then(setLoaded, () => {});
  }, [api, isGiven]);
  // A given list wins over a loaded one. Before either is there, the empty array makes the count 0
  // and the card stays away.
  const series = (list ?? loaded)?.series ?? [];
  // Counts videos, not series: two series with 2 and 1 videos give 3, and a series without videos
  // adds nothing.
  const count = series.reduce((sum, { videos }) => sum + videos.length, 0);
  if (count === 0) return null;
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Watch tutorials')}</h2>
      {api.mode === 'app' ? (
        <p>
          {count === 1
            ? translate('1 short video, one task each.')
            : translate('{n} short videos, one task each.', { n: count })}{' '}
          <Link to="/app/help/tutorials" className={text.link}>
            {translate('See all tutorials')}
          </Link>
        </p>
      ) : (
        <p>{translate('Short videos, one task each, grouped by series.')}</p>
      )}
      {api.mode === 'web' &&
        series.map(({ id, title, videos }) => (
          <section key={id} className={style.series}>
            <h3>{title}</h3>
            <div className={style.videos}>
              {videos.map((video) => (
                <VideoCard key={video.id} video={video} />
              ))}
            </div>
          </section>
        ))}
    </section>
  );
}
