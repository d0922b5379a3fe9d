/*
 * Tells the history of a request from its present fields, not from a log of events. `historyOf`
 * lists the entries in a fixed order, without sorting them by time: the request, its resending,
 * the answers in the order of the approvers, an open suggestion and the end. `suggestionText` also
 * serves the card itself, so both word a suggestion alike.
 */
import type { ApprovalRequest } from '#shared/records/approvals.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import { answerText, approvalDatesText, approvalStatusText } from '../words.ts';
import style from './approval-card.module.css';

/**
 * Without `at`, the entry is shown with no time, as with a resending or a suggestion.
 */
type Entry = { text: string; at?: string | null };

/** What became of the request so far, folded away. */
export const History = ({ request }: { request: ApprovalRequest }) => (
  <details className={style.history}>
    <summary>{translate('History')}</summary>
    <ol>
      {historyOf(request).map(({ text, at }) => (
        <li key={text + at}>
          <span>{text}</span>
          {at && <time dateTime={at}>{formatDateTime(at)}</time>}
        </li>
      ))}
    </ol>
  </details>
);

function historyOf(request: ApprovalRequest): Entry[] {
  const { requester, approvers, type, version, suggested, state, createdAt, decidedAt } = request;
  const name = requester.name;
  const who = withCommas(approvers.map(({ person }) => person.name));
  // Only the latest version is known here. Version 1 adds no line about resending, and version 3
  // adds a single line that names 3, not one for each round.
  return [
    {
      text: who ? translate('{name} asked {who}', { name, who }) : translate('{name} asked', { name }),
      at: createdAt,
    },
    ...(version > 1 ? [{ text: translate('Sent again with changes (version {n})', { n: version }) }] : []),
    ...approvers.flatMap(({ person, answer, reason, answeredAt }): Entry[] => {
      if (answer === null) return [];
      const words = answerText(answer, type);
      // The answer follows a name and a colon, so it is put in lower case, except for a question.
      // The page's language is passed because the rules differ: Turkish turns "I" into "ı".
      const said = {
        name: person.name,
        answer: type.kind === 'question' ? words : words.toLocaleLowerCase(document.documentElement.lang),
      };
      const text = reason
        ? translate('{name}: {answer}, “{reason}”', { ...said, reason })
        : translate('{name}: {answer}', said);
      return [{ text, at: answeredAt }];
    }),
    ...(suggested ? [{ text: suggestionText(suggested) }] : []),
    ...(decidedAt
      ? [
          {
            text:
              state === 'cancelled'
                ? translate('{name} cancelled the request', { name })
                : approvalStatusText(request),
            at: decidedAt,
          },
        ]
      : []),
  ];
}

/**
 * `days` is what remains of the suggestion without its author and note, which is what
 * `approvalDatesText` gets.
 */
export function suggestionText({ by, note, ...days }: NonNullable<ApprovalRequest['suggested']>): string {
  const said = { name: by.name, dates: approvalDatesText(days) };
  return note
    ? translate('{name} suggests {dates}: “{note}”', { ...said, note })
    : translate('{name} suggests {dates}', said);
}
