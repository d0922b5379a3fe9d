/*
 * Draws one button per file and marks the current one. It keeps no state: the parent holds
 * `index`, and a click hands back the place for the parent to set.
 */
import { Play } from 'lucide-react';
import type { FileInfo } from '#shared/records/files.ts';
import { fileKind } from '#shared/vocabulary/files.ts';
import { translate } from '#web/foundation/words.ts';
import { posterUrl } from '../public/file-addresses.ts';
import { FileSign } from '../public/file-sign.tsx';
import { FilePicture, LocalPicture } from '../tiles/file-picture.tsx';
import style from './viewer.module.css';

type StripProps = {
  files: readonly FileInfo[];
  index: number;
  /**
   * The strip stays mounted but inert, so neither the pointer nor the Tab key gets to it.
   */
  isHidden: boolean;
  onPick: (index: number) => void;
};

/** A small picture of each file, to go to any of them. */
export function Strip({ files, index, isHidden, onPick }: StripProps) {
  return (
    <nav aria-label={translate('All files in this message')} className={style.strip} inert={isHidden}>
      {files.map((file, place) => (
        <button
          key={file.id}
          ref={place === index ? bringIntoView : undefined}
          type="button"
          aria-current={place === index}
          aria-label={`${place + 1}: ${file.name}`}
          onClick={() => onPick(place)}
        >
          <Small file={file} />
        </button>
      ))}
    </nav>
  );
}

/**
 * Made once, outside the component: React calls a ref again when its function changes, and a new
 * one at each render would scroll each time. The button that stops being current passes null here,
 * hence the `?.`.
 */
const bringIntoView = (current: Element | null) =>
  current?.scrollIntoView({ block: 'nearest', inline: 'center' });

/**
 * A viewable file shows itself, and what is not a video shows its sign with a name. A video shows
 * its poster, or its sign without one, under a play mark.
 */
function Small({ file }: { file: FileInfo }) {
  if (file.viewable) return <FilePicture file={file} small loading="lazy" />;
  if (file.playable !== 'video') return <FileSign kind={fileKind(file)} named />;
  return (
    <>
      {file.play?.poster ? (
        <LocalPicture address={posterUrl(file)} loading="lazy" />
      ) : (
        <FileSign kind={fileKind(file)} />
      )}
      <Play className={style.play} />
    </>
  );
}
