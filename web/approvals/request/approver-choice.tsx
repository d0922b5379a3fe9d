/*
 * Lets the requester tick who should approve and, with two or more ticked, choose whether one
 * approval is enough. It keeps no choice itself: approverIds and rule come from the parent, and
 * each edit goes back through onChange.
 */
import type { ApprovalRule } from '#shared/vocabulary/approvals.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import type { OfMessage } from '#web/chat/public/in-chat.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Select } from '#web/foundation/ui/fields.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * PeopleTicks receives this as the largest number that may be ticked.
 */
export const MOST_APPROVERS = 10;

type ApproverChoiceProps = {
  conversation: OfMessage['conversation'];
  approverIds: readonly string[];
  rule: ApprovalRule;
  /**
   * Each call carries only what changed, and the parent merges it. A chosen rule therefore
   * survives going from two approvers to one, where its select is hidden, and is there again when
   * a second is ticked.
   */
  onChange: (change: { approverIds?: readonly string[]; rule?: ApprovalRule }) => void;
};

/** Who is asked. Whoever cannot read the conversation would never see it. */
export function ApproverChoice({ conversation, approverIds, rule, onChange }: ApproverChoiceProps) {
  const me = useMe().me.membership?.id;
  const people = usePeople();
  // Guests and the person asking are not listed. Members who cannot read the conversation stay
  // listed with the reason as their obstacle, so nobody wonders where they went. While people are
  // still loading the list is empty too, so the hint about nobody else also waits for people.data.
  const others = people.data?.filter(({ guest, membershipId }) => !guest && membershipId !== me) ?? [];
  return (
    <>
      <PeopleTicks
        legend={translate('Who should approve?')}
        hint={
          people.data &&
          others.length === 0 && <p className={text.muted}>{translate('There is nobody else to ask yet.')}</p>
        }
        people={others}
        ticked={approverIds}
        most={MOST_APPROVERS}
        obstacleFor={(id) =>
          canRead(id, conversation) ? undefined : translate('Cannot read this conversation')
        }
        onChange={(ids) => onChange({ approverIds: ids })}
      />
      {approverIds.length > 1 && (
        <Select
          label={translate('When is it approved?')}
          value={rule}
          onChange={({ target }) => onChange({ rule: target.value as ApprovalRule })}
        >
          <option value="any">{translate('When any one of them approves')}</option>
          <option value="all">{translate('When all of them approve')}</option>
        </Select>
      )}
    </>
  );
}
