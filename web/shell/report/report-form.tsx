/*
 * Shows the drawer in which a person describes a problem, and sends it with the screen, the app's
 * version and, if wanted, a screenshot. The text and topic live in `useUnsentForm`, while the
 * picture and its marks are state of this component. `send` posts the report first, because the
 * upload needs its id, and then empties the form, closes the drawer and says whether the picture
 * came along. A failure before the report has arrived keeps the drawer open with what was written.
 * Moving to another screen closes it, except during sending.
 */
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { useLocation } from 'react-router';
import {
  REPORT_CUTS,
  REPORT_TEXT_MAX,
  REPORT_TOPIC_LABELS,
  REPORT_TOPICS,
  type ReportTopic,
} from '#shared/vocabulary/bug-reports.ts';
import { ApiError } from '#web/foundation/api.ts';
import { WriteBox } from '#web/foundation/compose/write-box.tsx';
import { useIsDictating } from '#web/foundation/dictation/use-dictation-recorder.ts';
import { withSpoken } from '#web/foundation/dictation/written-text.ts';
import { setShakeToReport, shakeToReport } from '#web/foundation/host/shake-to-report.ts';
import { nativeHost } from '#web/foundation/host.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { sendReport, uploadReportScreenshot } from './queries.ts';
import style from './report.module.css';
import { reportDeviceLabel } from './report-device.ts';
import { ReportScreenshot } from './report-screenshot.tsx';

/**
 * A topic is chosen from the start, so a report can be sent without touching that choice.
 */
const NOTHING: { text: string; topic: ReportTopic } = { text: '', topic: 'other' };

type ReportFormProps = { screenshot: Blob | null; onClose: () => void };

export function ReportForm({ screenshot, onClose }: ReportFormProps) {
  const toast = useToast();
  const formId = useId();
  // Read once, when the form opens, and cut to the length that a report may carry.
  const [screen] = useState(() => (location.pathname + location.search).slice(0, REPORT_CUTS.screen));
  const { form, change, sendOnce, clear, store } = useUnsentForm('report', NOTHING);
  const [marked, setMarked] = useState<Blob | null>(null);
  const [withScreenshot, setWithScreenshot] = useState(true);
  const [sending, setSending] = useState(false);
  const [error, setError] = useState<unknown>(null);
  // The same `SPOKEN` object goes to the write box below. Send stays disabled while this is true,
  // so a report does not leave without words still being dictated.
  const isDictating = useIsDictating(SPOKEN);
  // Marks win over the bare screenshot, and an unticked box over both: then nothing is uploaded
  // and the report says `withScreenshot: false`. A picture alone is enough to enable Send, even
  // without text.
  const picture = withScreenshot ? (marked ?? screenshot) : null;

  // Does nothing while a report is on its way, whether it is the person or a change of screen that
  // asks. `send` therefore calls `onClose` itself, as `sending` is still true when it succeeds.
  const close = () => {
    if (!sending) onClose();
  };
  useCloseOnLeaving(close);

  const write = (text: string) => {
    // The former one may have arrived although its answer got lost: one begun anew must not take its place.
    if (text.trim().length < 2) clear();
    // The spread writes the topic of this render back, also right after a `clear()`.
    change({ ...form, text });
  };

  async function send() {
    setSending(true);
    setError(null);
    try {
      const report = {
        ...form,
        text: form.text.trim(),
        screen: screen || '/app',
        withScreenshot: picture !== null,
        app: await aboutThisApp(),
      };
      const { id, number } = await sendOnce(report, sendReport);
      // Answers `false` instead of throwing, so a lost picture still leads to `clear()` and the
      // thanks, with the other wording.
      const isWhole = await uploaded(id, picture);
      clear();
      onClose();
      toast(
        isWhole
          ? translate('Thanks. Halvo Varno’s team has it (#{number}).', { number })
          : translate('Thanks. Halvo Varno’s team has it (#{number}), without the screenshot.', { number }),
      );
    } catch (failure) {
      // An answer of the API is shown as it is; whatever else was thrown becomes the advice about
      // the connection.
      const isTold = failure instanceof ApiError;
      setError(isTold ? failure : new UserError(translate('Not sent. Check your connection and try again.')));
      // Needed on this path alone: after a success the form is closed.
      setSending(false);
    }
  }

  return (
    <Drawer
      open
      onClose={close}
      title={translate('Report a problem')}
      footer={
        <>
          <Button
            type="submit"
            form={formId}
            busy={sending}
            disabled={isDictating || (!form.text.trim() && !picture)}
          >
            {translate('Send')}
          </Button>
          <Button variant="secondary" disabled={sending} onClick={close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <p className={text.soft}>
        {translate(
          'It goes to Halvo Varno’s team at Halvo Group, with the screen you were on and the app’s version{shot}.',
          { shot: screenshot ? translate(', and the screenshot if you keep it') : '' },
        )}
      </p>
      <form
        id={formId}
        className={style.form}
        onSubmit={(event) => {
          // The browser would otherwise submit the form itself and load the page anew.
          event.preventDefault();
          void send();
        }}
      >
        <WriteBox
          label={translate('What went wrong?')}
          placeholder={translate('What you did, what you expected, and what happened instead')}
          rows={4}
          maxLength={REPORT_TEXT_MAX}
          autoFocus={!screenshot}
          readOnly={sending}
          value={form.text}
          onChange={write}
          kept={{
            place: SPOKEN,
            // Spoken words may arrive after further typing. The updater adds them to what is
            // written at that moment, not to the `form` of an older render.
            addLate: (spoken) =>
              store.set((written) => ({ ...written, text: withSpoken(written.text, spoken) })),
          }}
        />
        <RadioChoices
          legend={translate('What is it about?')}
          name={`${formId}-topic`}
          value={form.topic}
          onChange={(topic) => change({ topic })}
          options={REPORT_TOPICS.map((topic) => ({
            value: topic,
            label: translate(REPORT_TOPIC_LABELS[topic]),
          }))}
        />
        {screenshot && (
          <ReportScreenshot
            {...{ screenshot, marked, withScreenshot }}
            disabled={sending}
            onChoose={setWithScreenshot}
            onMark={(picture) => {
              setMarked(picture);
              // Takes away the message of an earlier attempt at marking that failed.
              setError(null);
              // Whoever draws marks wants them seen, so the box is ticked again. Removing the
              // marks gives null and leaves the box as it was.
              if (picture) setWithScreenshot(true);
            }}
            onFail={setError}
          />
        )}
        {nativeHost && <ShakeChoice />}
        <ErrorNotice error={error} />
      </form>
    </Drawer>
  );
}

/** Stands for the one report that a page writes. */
const SPOKEN = {};

/** The report is about the screen under it. */
function useCloseOnLeaving(close: () => void): void {
  const { pathname, search } = useLocation();
  // Keeps the first address for comparison. A changed query counts too: from `/app?a=1` to
  // `/app?a=2` the form closes.
  const [opened] = useState(pathname + search);
  // Calls the `close` of the latest render, which knows the present `sending`, without being a
  // dependency of the effect.
  const leave = useEffectEvent(close);
  useEffect(() => {
    if (pathname + search !== opened) leave();
  }, [pathname, search, opened]);
}

function ShakeChoice() {
  const [on, setOn] = useState(shakeToReport);
  return (
    <label className={controls.choice}>
      <input
        type="checkbox"
        checked={on}
        onChange={() => {
          // Both are needed: one changes the setting, the other the tick that is shown.
          setShakeToReport(!on);
          setOn(!on);
        }}
      />
      <span>
        {translate('Open this when I shake my phone')}
        <small>{translate('On this phone. “Report a problem” in You works either way.')}</small>
      </span>
    </label>
  );
}

async function aboutThisApp() {
  // In a browser there is no host to ask: the version stays empty and the device is described from
  // the user agent.
  const { version, device } = (await nativeHost?.about()) ?? { version: '', device: reportDeviceLabel() };
  return {
    platform: nativeHost?.platform ?? 'web',
    version: version.slice(0, REPORT_CUTS.version),
    device: device.slice(0, REPORT_CUTS.device),
  } as const;
}

/** Whether nothing is missing: the report has arrived either way. */
async function uploaded(reportId: string, picture: Blob | null): Promise<boolean> {
  // No picture counts as complete. A failed upload must not reach the `catch` of `send`, which
  // would say that nothing was sent although the report already has its number.
  try {
    if (picture) await uploadReportScreenshot(reportId, picture);
    return true;
  } catch {
    return false;
  }
}
