/*
 * Shows all tutorials by series, with a search field and a mark on those already begun. The
 * fetched list is narrowed by the query on each render, and the marks are read from the device's
 * storage. Pressing play writes a mark there and then asks for a redraw, because React does not
 * see a change in storage.
 */
import { Search } from 'lucide-react';
import { useReducer, useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useTutorials } from '../queries.ts';
import { filterTutorials } from './filter-tutorials.ts';
import style from './material.module.css';
import { VideoCard } from './video-card.tsx';
import { watchedVideos } from './watched-videos.ts';

export function TutorialsPage() {
  const { data, isPending } = useTutorials();
  const [query, setQuery] = useState('');
  // Its number is never read; raising it only makes the page render again.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // Kept apart from the filtered list so that two empty cases differ: with no tutorials the search
  // field is left out, while a search without matches keeps it for another try.
  const all = data?.series ?? [];
  const series = filterTutorials(all, query);
  // Read once per render and shared by all cards, instead of reading storage again for each video.
  const watched = watchedVideos.ids();
  return (
    <>
      <PageHead
        title={translate('Tutorials')}
        lead={translate('Short videos, one task each, grouped by series.')}
      />
      {isPending && <SkeletonRows />}
      {!isPending && all.length === 0 && <p>{translate('No tutorials to show right now.')}</p>}
      {all.length > 0 && (
        <div className={classes(panel.panel, panel.form, style.page)}>
          <label className={classes(controls.search, style.search)}>
            <Search />
            <input
              type="search"
              aria-label={translate('Search tutorials')}
              placeholder={translate('Search tutorials')}
              value={query}
              onChange={({ target }) => setQuery(target.value)}
            />
          </label>
          {series.length === 0 && <p role="status">{translate('No tutorial matches that.')}</p>}
          {series.map(({ id, title, videos }) => (
            <section key={id} aria-labelledby={id} className={style.series}>
              <h2 id={id}>{title}</h2>
              <div className={style.videos}>
                {videos.map((video) => (
                  <VideoCard
                    key={video.id}
                    video={video}
                    watched={watched.has(video.id)}
                    onPlay={() => {
                      // Marking answers true only the first time, so replaying a watched video
                      // causes no redraw. The playing card keeps its state through a redraw, since
                      // its key stays the same.
                      if (watchedVideos.mark(video.id)) redraw();
                    }}
                  />
                ))}
              </div>
            </section>
          ))}
        </div>
      )}
    </>
  );
}
