/*
 * Shows what a person should know about a reply draft before it is sent, and what a colleague made
 * of it while somebody else was editing. Both components only read the draft they are given. The
 * warnings do not depend on each other, so a draft can show several at once.
 */
import { Check, Sparkles } from 'lucide-react';
import type { TicketDraft } from '#shared/records/messages.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './draft-facts.module.css';
import { TheirWords } from './their-words.tsx';

/** Who wrote it, and what to look at before it goes. */
export function DraftFacts({ draft }: { draft: TicketDraft }) {
  const { madeBy, edited, updatedBy, updatedAt, outdated, confident, clientRecords, checks } = draft;
  // Decides the badge together with `edited`: an untouched draft of the assistant asks for a
  // check, and any other names who changed it last. The note about client records also needs it,
  // so a person's draft does not show that one.
  const isQimo = madeBy === 'ketto_ai';
  // The space in front belongs to the name, so the badge reads "Draft by Ben", or just "Draft"
  // when nobody is known.
  const by = updatedBy ? ` ${translate('by {name}', { name: updatedBy.name })}` : '';
  return (
    <div className={style.about}>
      <p className={style.facts}>
        {isQimo && !edited ? (
          <Badge tone="lilac">
            <Sparkles />
            {translate('Drafted by Halvo Qimo, check before sending')}
          </Badge>
        ) : (
          <Badge tone="sky">
            {(isQimo ? translate('Halvo Qimo draft, changed') : translate('Draft')) + by}
          </Badge>
        )}
        <Ago time={updatedAt} />
      </p>
      {outdated && (
        <Notice kind="warn">
          {translate(
            'The customer wrote again after this draft. Read their new email, then change the draft or ask Halvo Qimo again.',
          )}
        </Notice>
      )}
      {!confident && (
        <Notice kind="warn">
          {translate('Halvo Qimo thinks a person should rather write this one. Read it carefully.')}
        </Notice>
      )}
      {isQimo && clientRecords && (
        <p>
          {translate(
            'Written with this client’s Halvo CRM records (invoices, payments, estimates). Check the amounts before sending.',
          )}
        </p>
      )}
      {checks.length > 0 && (
        <div>
          <p>{translate('Check before sending')}</p>
          <ul className={style.checks}>
            {checks.map((check) => (
              <li key={check}>
                <Check />
                <span dir="auto">{check}</span>
              </li>
            ))}
          </ul>
        </div>
      )}
    </div>
  );
}

/**
 * `text` is the colleague's version, shown so that it can be read before saving replaces it.
 * Without `updatedBy` the sentence speaks of a former member.
 */
export function ChangedMeanwhile({ draft: { updatedBy, text } }: { draft: TicketDraft }) {
  return (
    <div className={style.about}>
      <TheirWords
        about={translate('{name} changed this draft meanwhile. Saving yours replaces theirs:', {
          name: updatedBy?.name ?? translate('Former member'),
        })}
        text={text}
      />
    </div>
  );
}
