import type { ApprovalRule } from '#shared/vocabulary/approvals.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import type { OfMessage } from '#web/chat/public/in-chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './request.module.css';

export const MOST_APPROVERS = 10;

type ApproverChoiceProps = {
  conversation: OfMessage['conversation'];
  approverIds: readonly string[];
  rule: ApprovalRule;
  onChange: (change: { approverIds?: readonly string[]; rule?: ApprovalRule }) => void;
};

/** Who is asked. Whoever cannot read the conversation would never see it. */
export function ApproverChoice({ conversation, approverIds, rule, onChange }: ApproverChoiceProps) {
  const me = useMe().me.membership?.id;
  const people = usePeople().data?.filter(({ guest, membershipId }) => !guest && membershipId !== me);
  const isFull = approverIds.length >= MOST_APPROVERS;
  return (
    <>
      <fieldset>
        <legend className={style.legend}>{translate('Who should approve?')}</legend>
        {people?.length === 0 && (
          <p className={text.muted}>{translate('There is nobody else to ask yet.')}</p>
        )}
        <div className={classes(controls.choices, people && people.length > 0 && style.people)}>
          {people?.map(({ membershipId: id, name }) => {
            const isChosen = approverIds.includes(id);
            const reads = canRead(id, conversation);
            return (
              <label key={id} className={controls.choice}>
                <input
                  type="checkbox"
                  checked={isChosen}
                  disabled={!isChosen && (isFull || !reads)}
                  onChange={() =>
                    onChange({
                      approverIds: isChosen ? approverIds.filter((one) => one !== id) : [...approverIds, id],
                    })
                  }
                />
                <span dir="auto">
                  {name}
                  {!reads && <small>{translate('Cannot read this conversation')}</small>}
                </span>
              </label>
            );
          })}
        </div>
      </fieldset>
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
