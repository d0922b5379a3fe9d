/*
 * Lists the remembered choices for tagging people who do not see a mailbox, each with a button to
 * forget it. Forgetting deletes the rule on the server and refreshes the query behind the list, so
 * the row leaves with the new data and not through local state. With no rules left, the section is
 * gone too.
 */
import { AtSign, X } from 'lucide-react';
import { useState } from 'react';
import type { MentionRule } from '#shared/records/chat.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { forgetMentionRule, useMentionRules } from '../queries.ts';
import { Section } from './section.tsx';
import style from './settings.module.css';

export function MentionRulesSection() {
  // While loading, after a failed first read, and for guests, whose query is disabled, data is
  // undefined and the list counts as empty.
  const rules = useMentionRules().data ?? [];
  const toast = useToast();
  const [error, setError] = useState<unknown>();
  if (rules.length === 0) return null;

  const forget = async (rule: MentionRule) => {
    setError(undefined);
    try {
      // Resolves after the refresh as well, so the toast does not run ahead of the list.
      await forgetMentionRule(rule);
      const names = { person: rule.person.name, mailbox: rule.mailbox.name };
      toast(translate('Forgotten. Next time you tag {person} in {mailbox}, you will be asked.', names));
    } catch (failure) {
      setError(failure);
    }
  };

  return (
    <Section
      title={translate('Tagging people who can’t see a mailbox')}
      lead={translate('What you chose to do every time you tag these people in a mailbox they don’t see.')}
    >
      <ErrorNotice error={error} />
      <ul aria-label={translate('Remembered choices for tagging')} className={style.list}>
        {rules.map((rule) => {
          const names = { person: rule.person.name, mailbox: rule.mailbox.name };
          // The key joins mailbox and membership, since one person can have rules in several
          // mailboxes and one mailbox can have rules for several people.
          return (
            <li key={`${rule.mailbox.id} ${rule.person.membershipId}`}>
              <AtSign />
              <span className={style.name}>
                {translate('{person} in {mailbox}', names)}
                <small>
                  {rule.choice === 'untag'
                    ? translate('Remove the tag')
                    : translate('Let them see that ticket only')}
                </small>
              </span>
              <IconButton
                size="sm"
                icon={<X />}
                label={translate('Forget the choice for {person} in {mailbox}', names)}
                onClick={() => void forget(rule)}
              />
            </li>
          );
        })}
      </ul>
    </Section>
  );
}
