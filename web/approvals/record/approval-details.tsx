/*
 * Shows one approval request in a wide drawer, read by message id through `useApproval`.
 * `ApprovalDetails` handles loading, failure and the link to the chat, and passes the loaded
 * record to `Facts`. That lays out the state, an open suggestion, the terms, the approvers and the
 * events. Unlike the card in the chat, the history here comes from recorded events and not from
 * the request's present fields.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { ApprovalEvent, Approver, ApprovalDetails as Details } from '#shared/records/approvals.ts';
import { approvalStateLabels, approverAnswerLabels } from '#shared/vocabulary/approvals.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { formatDateTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useApproval } from '../queries.ts';
import {
  approvalEventLabels,
  approvalFieldText,
  approvalStateTones,
  approvalTypeName,
  formatApprovalDate,
} from '../words.ts';
import { approvalMessagePath } from './approval-row.tsx';
import style from './record.module.css';

type ApprovalDetailsProps = { messageId: string; onClose: () => void };

/** One request with all its answers and its history. */
export function ApprovalDetails({ messageId, onClose }: ApprovalDetailsProps) {
  const { data, error } = useApproval(messageId);
  // Decides on the link alone. A request whose message was deleted, or whose conversation the
  // reader may not open, still shows its details but has no way into the chat. The check on `data`
  // also lets the compiler accept it in the link below.
  const isThere = data && !data.deleted && data.conversation.readable;
  // The body looks at `data` before `error`: when a later refresh fails, the details already
  // loaded stay on the screen. The error shows only if there is nothing else, and the skeleton
  // while there is neither.
  return (
    <Drawer
      open
      wide
      onClose={onClose}
      title={data?.title ?? translate('Approval')}
      footer={
        isThere && (
          <Link to={approvalMessagePath(data)} className={buttonLook({ variant: 'secondary' })}>
            {translate('Open in chat')}
          </Link>
        )
      }
    >
      {data ? <Facts request={data} /> : error ? <ErrorNotice error={error} /> : <SkeletonRows />}
    </Drawer>
  );
}

/**
 * `state` and `deleted` are independent, so a request that was approved and then deleted from the
 * chat carries both badges. Approvers and events are drawn in the order in which they arrive.
 */
function Facts({ request }: { request: Details }) {
  const { state, deleted, suggested, approvers, events } = request;
  return (
    <div className={style.details}>
      <p className={style.badges}>
        <Badge tone={approvalStateTones[state]} dot>
          {translate(approvalStateLabels[state])}
        </Badge>
        {deleted && <Badge>{translate('Deleted from chat')}</Badge>}
      </p>
      {suggested && (
        <Notice kind="info">
          {translate('{name} suggested {from} to {to}.', {
            name: suggested.by.name,
            from: formatApprovalDate(suggested.from),
            to: formatApprovalDate(suggested.to),
          })}
          {suggested.note && ` ${translate('“{text}”', { text: suggested.note })}`}
        </Notice>
      )}
      <Terms request={request} />
      <section>
        <h3>{translate('Approvers')}</h3>
        <ul aria-label={translate('Approvers')}>
          {approvers.map((approver) => (
            <ApproverLine key={approver.person.membershipId} {...approver} />
          ))}
        </ul>
      </section>
      <section>
        <h3>{translate('History')}</h3>
        <ol>
          {events.map((event) => (
            <EventLine key={event.id} {...event} />
          ))}
        </ol>
      </section>
    </div>
  );
}

function Terms({ request }: { request: Details }) {
  const { type, requester, createdAt, decidedAt, conversation, rule, fields } = request;
  // Pairs of label and value: the fixed terms first, then the fields of the request's type. The
  // row for the decision is left out while `decidedAt` is empty. Its cast keeps the pair a tuple,
  // as the compiler would otherwise widen it to an array of strings.
  const terms: [label: string, value: ReactNode][] = [
    [translate('Type'), approvalTypeName(type)],
    [translate('Asked by'), requester.name],
    [translate('Asked on'), formatDateTime(createdAt)],
    ...(decidedAt ? [[translate('Decided on'), formatDateTime(decidedAt)] as [string, string]] : []),
    [translate('Conversation'), conversation.title],
    [
      translate('Who decides'),
      rule === 'all' ? translate('Every approver must approve') : translate('Any one approver is enough'),
    ],
    ...fields.map((field): [string, string] => [field.label, approvalFieldText(field)]),
  ];
  // Each row is keyed by its place, since labels may repeat. That works because the rows hold no
  // state of their own, so a row that moves down when "Decided on" appears is simply drawn again.
  return (
    <dl className={style.terms}>
      {terms.map(([label, value], place) => (
        // oxlint-disable-next-line react/no-array-index-key -- a type may call two fields alike
        <div key={place}>
          <dt>{label}</dt>
          <dd dir="auto">{value}</dd>
        </div>
      ))}
    </dl>
  );
}

/**
 * Shows how long ago the answer came, where `EventLine` gives the full date and time. Without
 * `answeredAt`, the separating dot goes as well.
 */
function ApproverLine({ person, answer, reason, answeredAt, hasLeft }: Approver) {
  // Used only while `answer` is null. Someone who answered before leaving the team keeps that
  // answer on the line.
  const unanswered = hasLeft ? translate('Has left the team') : translate('Not answered yet');
  return (
    <li>
      <p>
        <b dir="auto">{person.name}</b> ·{' '}
        {answer === null ? unanswered : translate(approverAnswerLabels[answer])}
        {answeredAt && (
          <span className={text.muted}>
            {' · '}
            <Ago time={answeredAt} />
          </span>
        )}
      </p>
      <Reason text={reason} />
    </li>
  );
}

/**
 * An event without an `actor` shows just its label and time, with no "by".
 */
function EventLine({ kind, actor, at, reason }: ApprovalEvent) {
  return (
    <li>
      <p>
        <b>{translate(approvalEventLabels[kind])}</b>
        {actor && translate(' by {name}', { name: actor.name })}
        <span className={text.muted}>
          {' · '}
          <time dateTime={at}>{formatDateTime(at)}</time>
        </span>
      </p>
      <Reason text={reason} />
    </li>
  );
}

/**
 * Shared by approvers and events; null or an empty text draws nothing. The prop is renamed to
 * `words` because `text` is already the imported style module. `dir="auto"` lets a reason in
 * Arabic or Hebrew run from right to left whatever the language of the page.
 */
const Reason = ({ text: words }: { text: string | null }) =>
  words && (
    <p className={style.reason} dir="auto">
      {words}
    </p>
  );
