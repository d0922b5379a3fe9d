/*
 * Shows one approval request as a list item, with its words on one side and its age and a Details
 * button on the other. The words link to the request's message in chat, unless that message is
 * deleted or its conversation cannot be read; then the same words stand there without a link.
 * RowWords makes them for both cases. The row keeps no request data of its own and tells its
 * parent through onDetails that the details are wanted.
 */
import { Link } from 'react-router';
import type { ApprovalRecord } from '#shared/records/approvals.ts';
import { approvalStateLabels } from '#shared/vocabulary/approvals.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { useLeftRow } from '#web/foundation/left-row.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { approvalStateTones, approvalTypeName } from '../words.ts';
import style from './record.module.css';

/** Where the request stands in chat. */
export const approvalMessagePath = ({
  conversation,
  messageId,
}: Pick<ApprovalRecord, 'conversation' | 'messageId'>): string =>
  `/app/chat/${conversation.id}#msg-${messageId}`;

type ApprovalRowProps = { request: ApprovalRecord; onDetails: () => void };

/**
 * The Details button stands beside the link, not inside it, so pressing it does not follow the
 * link, and it still works on rows that have no link.
 */
export function ApprovalRow({ request, onDetails }: ApprovalRowProps) {
  const { messageId, title, conversation, deleted, createdAt } = request;
  const left = useLeftRow();
  // The same id goes on the link and into the comparison with left.id, so the two must not drift
  // apart. Where they differ, the false becomes undefined and aria-current is left off.
  const id = `approval-${messageId}`;
  const words = <RowWords request={request} />;
  return (
    <li className={style.item}>
      {deleted || !conversation.readable ? (
        <div className={classes(panel.row, style.row)}>{words}</div>
      ) : (
        <Link
          id={id}
          to={approvalMessagePath(request)}
          className={classes(panel.row, style.row)}
          aria-current={left.id === id || undefined}
          onClick={({ currentTarget }) => left.leave(currentTarget)}
        >
          {words}
        </Link>
      )}
      <span className={style.end}>
        <Ago time={createdAt} />
        <Button
          variant="ghost"
          size="sm"
          aria-label={translate('Details of {title}', { title })}
          onClick={onDetails}
        >
          {translate('Details')}
        </Button>
      </span>
    </li>
  );
}

function RowWords({ request }: { request: ApprovalRecord }) {
  const { title, type, requester, conversation, state, deleted } = request;
  // Serves as the visible line and as its title attribute, so hovering gives the whole text where
  // the line is cut short.
  const about = translate('{type} · asked by {requester} · {conversation}', {
    type: approvalTypeName(type),
    requester: requester.name,
    conversation: conversation.title,
  });
  return (
    <>
      <span className={panel.text}>
        <b className={text.clip} title={title} dir="auto">
          {title}
        </b>
        <small className={text.clip} title={about}>
          {about}
        </small>
      </span>
      <span className={style.badges}>
        {deleted && <Badge>{translate('Deleted from chat')}</Badge>}
        <Badge tone={approvalStateTones[state]} dot>
          {translate(approvalStateLabels[state])}
        </Badge>
      </span>
    </>
  );
}
