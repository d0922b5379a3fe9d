/*
 * Lists the built-in approval types with a checkbox for each. What is stored is the list of kinds
 * that are off, so a ticked box means that the kind is missing from that list. A click passes the
 * whole new list to the settings-change hook, and the list chosen there goes before the saved one
 * from the props.
 */
import {
  APPROVAL_BUILTIN_KINDS,
  type ApprovalBuiltinKind,
  BUILTIN_APPROVAL_TYPES,
} from '#shared/vocabulary/approvals.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate, withCommas } from '#web/foundation/words.ts';
import style from './types.module.css';

export function BuiltInApprovalTypes({ off: saved }: { off: readonly ApprovalBuiltinKind[] }) {
  const { chosen, change, error } = useSettingsChange();
  // An empty chosen list counts as a choice: it means that all kinds are on, and `??` does not
  // fall back to the saved list for it.
  const off = chosen.approvalsBuiltinOff ?? saved;
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Built-in types')}</h2>
      <p>
        {translate(
          'Switch off a type your vavado never uses. People then will not see it in the list when they ask for approval.',
        )}
      </p>
      <ErrorNotice error={error} />
      <div className={controls.choices}>
        {APPROVAL_BUILTIN_KINDS.map((kind) => {
          const { name, fields, attachments } = BUILTIN_APPROVAL_TYPES[kind];
          // If one kind is off, a click on its box filters it out and passes on `[]`, while a
          // click on another box passes on both kinds.
          const isOff = off.includes(kind);
          const labels = withCommas(fields.map(({ label }) => label));
          return (
            <label key={kind} className={controls.choice}>
              <input
                type="checkbox"
                checked={!isOff}
                onChange={() =>
                  change({
                    approvalsBuiltinOff: isOff ? off.filter((one) => one !== kind) : [...off, kind],
                  })
                }
              />
              <span className={style.name}>
                {translate(name)}
                <small>
                  {labels}.{attachments && ` ${translate('Files can be attached.')}`}
                </small>
              </span>
            </label>
          );
        })}
      </div>
    </section>
  );
}
