/*
 * Shows where a card's numbers come from and lets people open earlier ones. AboutStep lists the
 * snapshots and hands the chosen one to `onOpen`; VersionStep then draws such a snapshot as a
 * table. Both read from the card's data and change nothing themselves: keeping a copy, going back
 * and closing are callbacks of the caller.
 */
import type { ReportSnapshot } from '#shared/records/boards.ts';
import { maxReportSnapshots } from '#shared/vocabulary/boards.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, translateAround } from '#web/foundation/words.ts';
import { Foot } from './first-steps.tsx';
import style from './numbers.module.css';
import type { ReportCard } from './report-cards.ts';
import { ReportFileLink } from './report-file.tsx';

type AboutProps = {
  card: ReportCard;
  boardKey: string;
  /** Missing for those who cannot change the card. */
  onBack: (() => void) | undefined;
  /**
   * Missing where keeping a copy is not offered; the button is left out then.
   */
  onKeep: (() => void) | undefined;
  onOpen: (version: ReportSnapshot) => void;
  onClose: () => void;
};

/** Where the numbers come from, and those that the card had before. */
export function AboutStep({ card, boardKey, onBack, onKeep, onOpen, onClose }: AboutProps) {
  const { fileId, fileName, asOf, history, kept } = card.data;
  // The sentence comes in two halves, split at {file}, so that a link can stand where the
  // translation puts the file name.
  const [before, after] = translateAround('From {file}, as of {date}.', 'file', { date: asOf });
  // The key joins the time with the list that the snapshot is in, so an earlier version and a kept
  // copy with the same time still get different keys.
  const entry = (version: ReportSnapshot, isKept: boolean) => (
    <li key={`${version.at} ${isKept}`}>
      <span>{version.asOf}</span>
      {isKept && <span className={style.tag}>{translate('Kept copy')}</span>}
      <Button variant="secondary" size="sm" onClick={() => onOpen(version)}>
        {translate('Open')}
      </Button>
    </li>
  );
  // Both a file id and a file name are needed for the link; with one of them missing the card is
  // described as typed in. A missing `onBack` does two things: it brings the hint about hosts, and
  // a Close button takes the place of Back.
  return (
    <>
      {fileId && fileName ? (
        <p>
          {before}
          <ReportFileLink boardKey={boardKey} fileId={fileId} name={fileName} />
          {after}
        </p>
      ) : (
        <p>{translate('Typed in, as of {date}.', { date: asOf })}</p>
      )}
      {!onBack && <p className={style.hint}>{translate('Only the hosts can change this card.')}</p>}
      {history.length + kept.length > 0 ? (
        <ul className={style.versions}>
          {history.map((version) => entry(version, false))}
          {kept.map((version) => entry(version, true))}
        </ul>
      ) : (
        <p className={style.nothing}>
          {translate('No earlier numbers yet. Each update keeps the last ones here (up to {n}).', {
            n: maxReportSnapshots,
          })}
        </p>
      )}
      <Foot onBack={onBack}>
        {!onBack && (
          <Button variant="secondary" onClick={onClose}>
            {translate('Close')}
          </Button>
        )}
        {onKeep && (
          <Button variant="secondary" onClick={onKeep}>
            {translate('Keep a copy')}
          </Button>
        )}
      </Foot>
    </>
  );
}

type VersionProps = { card: ReportCard; version: ReportSnapshot; onBack: () => void };

export function VersionStep({ card, version, onBack }: VersionProps) {
  // The headings are those of the card as it is now, and cells go under them by position: the cell
  // at index 2 stands in the third column. A row with fewer cells than there are columns gets
  // empty cells at its end.
  const { columns } = card.data;
  return (
    <>
      <p>{translate('A read-only look at earlier numbers.')}</p>
      <div className={style.scroller}>
        <table className={style.earlier}>
          <thead>
            <tr>
              {columns.map(({ name }, column) => (
                // oxlint-disable-next-line react/no-array-index-key -- two columns may have the same name
                <th key={column} scope="col">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {version.rows.map(({ key, cells, total }) => (
              <tr key={key} data-total={total}>
                {columns.map((_, column) => (
                  // oxlint-disable-next-line react/no-array-index-key -- as above
                  <td key={column} dir="auto">
                    {cells[column]}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <Foot onBack={onBack} />
    </>
  );
}
