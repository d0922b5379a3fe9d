/*
 * Shows one file with its present name, a box for a new one and what came of looking inside it.
 * The data belongs to the parent: typing and taking the suggestion both go up through `onType`.
 * Only whether the picture is shown large is kept here.
 */
import { useState } from 'react';
import type { FileInfo } from '#shared/records/files.ts';
import { FILE_NAME_MAX, fileKind } from '#shared/vocabulary/files.ts';
import text from '#web/foundation/look/text.module.css';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { translate } from '#web/foundation/words.ts';
import { FileSign } from '../public/file-sign.tsx';
import { LocalPicture } from '../tiles/file-picture.tsx';
import style from './file-names.module.css';

export type NameRow = {
  /** Of the attachment. */
  key: string;
  file: FileInfo;
  /** The name as it is, and as it stands in the box: both without their ending. */
  present: string;
  stem: string;
  /**
   * Stands right behind the stem with nothing between them, so the point has to be part of it. It
   * cannot be edited.
   */
  ext: string;
  /** The person has typed in the box. */
  isTouched: boolean;
  /** `cannot`: Halvo Qimo cannot look inside. */
  look: 'looking' | 'cannot' | 'named' | 'none';
  /**
   * Without an ending, and set along with `named`. It stays when the person types something else,
   * so that it can be offered again.
   */
  suggestion?: string;
  /**
   * A thumbnail's address, or a data address that arrives once the file is drawn in the browser.
   * Without one, the sign of the file's kind stands here.
   */
  picture?: string | undefined;
  /**
   * From the last rename that failed. Typing does not clear it, a rename that works does. It hides
   * the hints for `none` and `cannot`.
   */
  error?: string | undefined;
};

type FileNameRowProps = {
  row: NameRow;
  /**
   * Speaks for the whole dialog, not for this row. After a failed request `look` is still
   * `looking`, and this alone takes the words away.
   */
  isLooking: boolean;
  isSaving: boolean;
  onType: (stem: string) => void;
};

export function FileNameRow({ row, isLooking, isSaving, onType }: FileNameRowProps) {
  const { file, present, stem, ext, look, suggestion, picture, error } = row;
  const [isLarge, setLarge] = useState(false);
  // Made from `present`, not `stem`, so the labels keep naming the file as it is while the person
  // types.
  const name = present + ext;
  return (
    <li>
      {picture ? (
        <button
          type="button"
          className={style.picture}
          aria-label={translate('Show {name} bigger', { name })}
          aria-expanded={isLarge}
          onClick={() => setLarge(!isLarge)}
        >
          <LocalPicture address={picture} />
        </button>
      ) : (
        <span className={style.picture}>
          <FileSign kind={fileKind(file)} named />
        </span>
      )}
      <div className={style.words}>
        <small className={text.clip} dir="auto" title={name}>
          {name}
        </small>
        <span className={style.name}>
          <input
            aria-label={translate('New name for {name}', { name })}
            className={fields.control}
            dir="auto"
            maxLength={FILE_NAME_MAX}
            disabled={isSaving}
            value={stem}
            onChange={({ target }) => onType(target.value)}
          />
          {ext}
        </span>
        {look === 'looking' && isLooking && <small>{translate('Looking…')}</small>}
        {look === 'named' && suggestion !== undefined && stem.trim() !== suggestion && (
          <PlainButton className={text.link} disabled={isSaving} onClick={() => onType(suggestion)}>
            {translate('Use Halvo Qimo’s name: {name}', { name: suggestion })}
          </PlainButton>
        )}
        {error && <small role="alert">{error}</small>}
        {!error && look === 'none' && (
          <small>{translate('No suggestion for this one. Type a name if you like.')}</small>
        )}
        {!error && look === 'cannot' && (
          <small>
            {translate('Halvo Qimo cannot look inside this kind of file. Type a name if you like.')}
          </small>
        )}
      </div>
      {isLarge && picture && <LocalPicture address={picture} className={style.large} />}
    </li>
  );
}
