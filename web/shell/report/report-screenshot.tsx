/*
 * Shows the screenshot of a report with a box to leave it out and a way to draw on it. The strokes
 * stay here between two openings of the dialog, while the parent holds the finished picture and
 * the choice to send it. After Done, `mark` draws the strokes into a new JPEG, passes that up
 * through `onMark`, and the preview changes with the `marked` that comes back.
 */
import { Pencil } from 'lucide-react';
import { useEffect, useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import style from './report.module.css';
import { flattenReportMarks, type Stroke } from './report-marks.ts';
import { ReportMarkupDialog } from './report-markup-dialog.tsx';

type ReportScreenshotProps = {
  screenshot: Blob;
  /** The screenshot with what the person drew on it. */
  marked: Blob | null;
  withScreenshot: boolean;
  disabled: boolean;
  onChoose: (withScreenshot: boolean) => void;
  onMark: (marked: Blob | null) => void;
  onFail: (error: UserError) => void;
};

export function ReportScreenshot({
  screenshot,
  marked,
  withScreenshot,
  disabled,
  onChoose,
  onMark,
  onFail,
}: ReportScreenshotProps) {
  const [marking, setMarking] = useState(false);
  // Kept apart from the picture, so that the dialog can open again with each stroke still
  // undoable.
  const [strokes, setStrokes] = useState<readonly Stroke[]>([]);
  const address = useObjectUrl(marked ?? screenshot);

  async function mark(drawn: readonly Stroke[]) {
    // Before the encoding, so that a failure does not lose the drawing: it is there when the
    // dialog is opened again.
    setStrokes(drawn);
    try {
      // Starts from the bare `screenshot`, not from `marked`, or old marks would be drawn in twice
      // and removed ones would stay. Without strokes it passes null, and the parent falls back to
      // the bare screenshot.
      onMark(drawn.length > 0 ? await flattenReportMarks(screenshot, drawn) : null);
    } catch {
      // The dialog closes after this too, which uncovers the message in the form.
      onFail(
        new UserError(translate('The marks could not be added. Send the screenshot as it is, or try again.')),
      );
    }
    // Not sooner: the report could be sent without the marks.
    setMarking(false);
  }

  return (
    <div className={style.screenshot}>
      <button
        type="button"
        className={classes(style.preview, !withScreenshot && style.left)}
        aria-label={translate('Mark the problem on the screenshot')}
        disabled={disabled}
        onClick={() => setMarking(true)}
      >
        <img
          src={address}
          alt={
            marked
              ? translate('Screenshot, with your marks')
              : translate('Screenshot of the screen when the phone was shaken')
          }
        />
      </button>
      <div>
        <Button
          variant="secondary"
          size="sm"
          icon={<Pencil />}
          disabled={disabled}
          onClick={() => setMarking(true)}
        >
          {marked ? translate('Change the marks') : translate('Mark the problem')}
        </Button>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={withScreenshot}
            disabled={disabled}
            onChange={(event) => onChoose(event.target.checked)}
          />
          <span>
            {translate('Send this screenshot')}
            <small>
              {translate('It shows what was on your screen. Untick it if that should stay private.')}
            </small>
          </span>
        </label>
      </div>
      {marking && (
        <ReportMarkupDialog
          {...{ screenshot, strokes }}
          onDone={(drawn) => void mark(drawn)}
          onCancel={() => setMarking(false)}
        />
      )}
    </div>
  );
}

/** An address under which the page can show the picture, for as long as it does. */
function useObjectUrl(picture: Blob): string | undefined {
  // Undefined in the first render, as the address is made in the effect after it.
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(picture);
    setAddress(made);
    // Runs when the picture changes and on unmounting. An address that is not revoked keeps its
    // picture in memory as long as the page lives.
    return () => URL.revokeObjectURL(made);
  }, [picture]);
  return address;
}
