import { type Size, TRACK_SOURCES, type TrackSource } from '../../public/media-room.ts';

/** What a page tells the others of itself. */
export type PageState = {
  attributes: Readonly<Record<string, string>>;
  tracks: Readonly<Partial<Record<TrackSource, { id: string; isOn: boolean }>>>;
};

/** How large a page shows each of the other's pictures. */
export type Watched = Partial<Record<TrackSource, Size | null>>;

export type Message = { state: PageState } | { watch: Watched };

type Unread = { readonly [Name in string]?: unknown };
const fieldsOf = (value: unknown) => Object(value) as Unread;

/** The other page may be newer, or somebody plays with theirs: what makes no sense is left out. */
export function readMessage(text: string): Message | null {
  try {
    const { state, watch } = fieldsOf(JSON.parse(text));
    if (state) return { state: readState(fieldsOf(state)) };
    return watch ? { watch: readWatched(fieldsOf(watch)) } : null;
  } catch {
    return null;
  }
}

const readState = ({ attributes, tracks }: Unread): PageState => ({
  attributes: Object.fromEntries(
    Object.entries(fieldsOf(attributes)).flatMap(([name, value]) =>
      typeof value === 'string' ? [[name, value]] : [],
    ),
  ),
  tracks: Object.fromEntries(
    TRACK_SOURCES.flatMap((source) => {
      const { id, isOn } = fieldsOf(fieldsOf(tracks)[source]);
      return typeof id === 'string' ? [[source, { id, isOn: isOn === true }]] : [];
    }),
  ),
});

const readWatched = (watch: Unread): Watched =>
  Object.fromEntries(
    TRACK_SOURCES.filter((source) => source in watch).map((source) => {
      const { width, height } = fieldsOf(watch[source]);
      const isSize = typeof width === 'number' && typeof height === 'number' && width > 0 && height > 0;
      return [source, isSize ? { width, height } : null];
    }),
  );
