/*
 * Explains in one sentence per role what its holder may do, as a lookup for other code and as a
 * panel that lists the roles in the order of the shared vocabulary.
 */
import { MEMBER_ROLES, type MemberRole } from '#shared/vocabulary/membership.ts';
import { type Word, wordKey } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { roleLabel } from '#web/foundation/people.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './team-page.module.css';

/**
 * The Record type makes a role without a sentence a type error, so a new role cannot be added
 * without its help. The table holds word keys, not finished text.
 */
const ROLE_HELP: Record<MemberRole, Word> = {
  owner: wordKey('Does everything, and decides who is an Owner.'),
  admin: wordKey(
    'Does everything except deciding about Owners: mailboxes, sorting, saved replies, connected apps and the team.',
  ),
  manager: wordKey('Answers customers and uses team chat (in Halvo Varno, the same as Staff).'),
  staff: wordKey('Answers customers and uses team chat.'),
  read_only: wordKey('Reads every ticket and uses team chat, but cannot answer customers.'),
};

/**
 * Translates at each call, so the text is made while rendering and not once when the module loads.
 */
export const roleHelp = (role: MemberRole): string => translate(ROLE_HELP[role]);

export const RoleHelpSection = () => (
  <section className={panel.panel} aria-label={translate('What each role can do')}>
    <header className={panel.head}>
      <h2>{translate('What each role can do')}</h2>
    </header>
    <dl className={style.roles}>
      {MEMBER_ROLES.map((role) => (
        <div key={role}>
          <dt>{roleLabel(role)}</dt>
          <dd>{roleHelp(role)}</dd>
        </div>
      ))}
    </dl>
  </section>
);
