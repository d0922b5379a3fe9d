import type { TutorialList } from '#shared/records/help.ts';

type Series = TutorialList['series'];

/** What somebody searches for stands in a video's title or in that of its series, which then shows all it has. */
export function filterTutorials(series: Series, query: string): Series {
  const words = query.trim().toLowerCase();
  if (!words) return series;
  const isAbout = ({ title }: { title: string }) => title.toLowerCase().includes(words);
  return series
    .map((one) => (isAbout(one) ? one : { ...one, videos: one.videos.filter(isAbout) }))
    .filter(({ videos }) => videos.length > 0);
}
