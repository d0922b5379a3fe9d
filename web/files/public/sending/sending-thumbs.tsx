import { Spinner } from '#web/foundation/ui/loading.tsx';
import style from './sending-thumbs.module.css';

type SendingThumbsProps = { previews: readonly (string | undefined)[]; failed: boolean };

/** The pictures of a message that is being sent. */
export function SendingThumbs({ previews, failed }: SendingThumbsProps) {
  const shown = previews.filter((preview) => preview !== undefined);
  if (shown.length === 0) return null;
  return (
    <div className={style.thumbs}>
      {shown.map((preview, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- they never change places, and two may look the same
        <span key={index}>
          <img src={preview} alt="" />
          {!failed && <Spinner />}
        </span>
      ))}
    </div>
  );
}
