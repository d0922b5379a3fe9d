/*
 * Shows the chat page in an iframe and keeps it in step with the unsaved form. The page in the
 * frame announces itself with a `ready` message, which raises a counter; from then on the form and
 * the two local switches are posted to it as one message. Posting waits for a short pause and
 * happens again only when the message's content, the counter or the origin changes.
 */
import { useEffect, useRef, useState } from 'react';
import type { LiveChatPreviewMessage, LiveChatSettings } from '#shared/records/live-chat.ts';
import { CHAT_CORNER_RADII, CHAT_WINDOW_SIZES } from '#shared/vocabulary/live-chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { designOf, type LiveChatForm } from './form.ts';
import style from './live-chat.module.css';
import { preChatQuestionFromForm } from './questions.ts';
import { originOf } from './website-card.tsx';

/** Only the last state of a word that is being typed is shown. */
const PAUSE_MS = 150;

type PreviewCardProps = {
  /**
   * `previewUrl` is what the frame loads, while `pageUrl` only supplies the origin for messages,
   * so the page in the frame has to run on that origin to be heard.
   */
  record: Pick<LiveChatSettings, 'pageUrl' | 'previewUrl' | 'logoPath'>;
  form: LiveChatForm;
};

/** The real chat page with what is not saved yet. */
export function PreviewCard({ record: { pageUrl, previewUrl, logoPath }, form }: PreviewCardProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [screen, setScreen] = useState<LiveChatPreviewMessage['screen']>('start');
  const [isAway, setAway] = useState(false);
  /** How often the page in the frame has begun. Each time it knows nothing yet. */
  const [begun, setBegun] = useState(0);
  const origin = originOf(pageUrl);
  useEffect(() => {
    const listen = (event: MessageEvent<{ halvovarno?: string; action?: string } | null>) => {
      // Other windows and frames can post to this window too, so both the origin and the sending
      // window must match.
      const isPreview = event.origin === origin && event.source === frame.current?.contentWindow;
      if (isPreview && event.data?.halvovarno === 'lc-preview' && event.data.action === 'ready') {
        // A count and not a flag: when the frame loads again, going from 1 to 2 reruns the posting
        // effect, and the fresh page gets the state even if the form did not change.
        setBegun((times) => times + 1);
      }
    };
    addEventListener('message', listen);
    return () => removeEventListener('message', listen);
  }, [origin]);

  const { name, greeting, awayText, askName, askEmail, questions } = form;
  const design = designOf(form);
  // Questions go out in the record's shape, with trimmed labels and choices as a list. Nothing is
  // checked here, so unfinished questions are shown as well.
  const message: LiveChatPreviewMessage = {
    halvovarno: 'lc-preview',
    name,
    greeting,
    awayText,
    open: !isAway,
    askName,
    askEmail,
    questions: questions.map(preChatQuestionFromForm),
    design,
    logoPath,
    screen,
  };
  // The same state is posted once, however often the page is drawn.
  const state = JSON.stringify(message);
  // Nothing is posted before the first `ready`. Each change cancels the waiting timer: three
  // letters typed 100 ms apart lead to one post, 150 ms after the third. The effect depends on the
  // text `state`, because `message` is a new object on each render and would restart the timer
  // every time.
  useEffect(() => {
    if (begun === 0) return undefined;
    const timer = setTimeout(
      () => frame.current?.contentWindow?.postMessage(JSON.parse(state), origin),
      PAUSE_MS,
    );
    return () => clearTimeout(timer);
  }, [begun, state, origin]);

  // Size and corners are set on the frame itself from the unsaved design, so they change at once,
  // without the pause.
  const { width, height } = CHAT_WINDOW_SIZES[design.window.size];
  return (
    <section className={classes(panel.panel, panel.form, style.preview)}>
      <h2>{translate('Preview')}</h2>
      <RadioChoices
        legend={translate('Show')}
        name="preview-screen"
        value={screen}
        onChange={setScreen}
        options={[
          { value: 'start', label: translate('Start screen') },
          { value: 'chat', label: translate('Chat') },
        ]}
      />
      <label className={controls.choice}>
        <input type="checkbox" checked={isAway} onChange={({ target }) => setAway(target.checked)} />
        <span>{translate('Outside vavado hours')}</span>
      </label>
      {/* oxlint-disable-next-line react/iframe-missing-sandbox -- it is a page of ours */}
      <iframe
        ref={frame}
        title={translate('Preview')}
        src={previewUrl}
        style={{
          inlineSize: width,
          blockSize: height,
          borderRadius: CHAT_CORNER_RADII[design.window.corners],
        }}
      />
      <p className={classes(text.small, text.muted)}>
        {translate(
          'The preview is the real chat page with your unsaved changes; the website shows them after you save (within five minutes).',
        )}
      </p>
    </section>
  );
}
