/*
 * Sets how much everyone in a channel is notified about, and whether they may change it for
 * themselves. Both choices stay in local state until Save sends them together. In the form, 'none'
 * stands for having no rule and becomes null on the way out; a successful save shows a toast and
 * closes the drawer.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { RadioChoices } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { setNotifyRule } from './queries.ts';

type NotifyRuleDialogProps = { conversation: Conversation; onClose: () => void };

/** How loud a channel is for everyone in it. */
export function ChannelNotifyRuleDialog({ conversation, onClose }: NotifyRuleDialogProps) {
  const { id, name, rule } = conversation;
  const toast = useToast();
  // A channel without a rule starts on 'none'. The prop is read only for this first value, so a
  // later change to the rule does not move what is selected here.
  const [level, setLevel] = useState<'all' | 'mentions' | 'none'>(rule?.level ?? 'none');
  const [isLocked, setLocked] = useState(rule?.locked ?? false);
  // Picking 'none' shows the lock unticked and disabled but leaves isLocked as it was, so the tick
  // returns if another level is picked before saving.
  const hasRule = level !== 'none';
  const saving = useMutation({
    // The lock goes out only together with a rule: 'mentions' with the tick sends 'mentions' and
    // true, while 'none' sends null and false even if isLocked is still true.
    mutationFn: () => setNotifyRule(id, hasRule ? level : null, hasRule && isLocked),
    // After a failure neither step runs: the drawer stays open with the error and the choices as
    // they were.
    onSuccess: () => {
      toast(translate('Saved for everyone'));
      onClose();
    },
  });
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('Notifications for everyone in #{name}', { name: name ?? '' })}
      footer={
        <>
          <Button busy={saving.isPending} onClick={() => saving.mutate()}>
            {translate('Save')}
          </Button>
          <Button variant="secondary" onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={saving.error} />
      <p>{translate('Sets the level for everyone now in the channel; people who join later start on it.')}</p>
      <RadioChoices
        legend={translate('Everyone is told about')}
        name="level"
        value={level}
        onChange={setLevel}
        options={[
          { value: 'all', label: translate('All new messages') },
          { value: 'mentions', label: translate('Only @mentions') },
          { value: 'none', label: translate('No rule: each person chooses') },
        ]}
      />
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={isLocked && hasRule}
          disabled={!hasRule}
          onChange={({ target }) => setLocked(target.checked)}
        />
        <span>{translate('People can’t change it')}</span>
      </label>
    </Drawer>
  );
}
