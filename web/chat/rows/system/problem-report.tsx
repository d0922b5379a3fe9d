/*
 * Draws a reported problem as an article: who sent it and from which organization, their words,
 * the app, device and screen, and then the files. Words, time and files come from the message
 * itself; the rest comes from its report note. A report without words points to the screenshot
 * instead, and a status line stands below as long as that screenshot is pending.
 */
import type { ChatMessage, ReportNote } from '#shared/records/chat.ts';
import { wordKey } from '#shared/words.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { Ago } from '#web/foundation/ago.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './system-message.module.css';

/**
 * Its keys must cover the values of app.platform, which picks the label. The words are only keys
 * here and are translated when the report is drawn, so they follow the language in use then.
 */
const REPORT_PLATFORM_LABELS = {
  ios: wordKey('iPhone app'),
  android: wordKey('Android app'),
  web: wordKey('Web'),
} as const;

/** A problem that somebody reported from one of the maker's apps. */
export function ProblemReport({ message, report }: { message: ChatMessage; report: ReportNote }) {
  const { text, at, files } = message;
  const { by, organization, app, screen, screenshotPending } = report;
  return (
    <article className={style.report}>
      <p>
        {translate('Problem reported by')}{' '}
        <b dir="auto">
          {by.name} ({by.email})
        </b>{' '}
        {translate('of')} <b dir="auto">{organization.name}</b> <Ago time={at} />
      </p>
      <blockquote>
        {text ? <ChatText text={text} mentions={[]} /> : translate('Nothing written; see the screenshot.')}
      </blockquote>
      <dl>
        <dt>{translate('App')}</dt>
        <dd>
          {translate(REPORT_PLATFORM_LABELS[app.platform])} {app.version}
        </dd>
        <dt>{translate('Device')}</dt>
        <dd>{app.device ?? translate('Not known')}</dd>
        <dt>{translate('Screen')}</dt>
        <dd>
          <code>{screen}</code>
        </dd>
      </dl>
      {files.length > 0 && <MessageFiles files={files} />}
      {screenshotPending && <p role="status">{translate('The screenshot is on its way…')}</p>}
    </article>
  );
}
