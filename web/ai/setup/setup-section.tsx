/*
 * Switches between describing a new setup and reviewing the current one, led by the list of setups
 * and one flag. With no setup but archived ones the form is shown; otherwise the review stands
 * until somebody asks for a new setup.
 */
import { useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { SetupDescribeForm } from './describe-form.tsx';
import { useSetups } from './queries.ts';
import { SetupReview } from './setup-review.tsx';

/** Somebody says what the inbox should do, and looks over what Halvo Qimo makes of it. */
export function SetupSection() {
  const { data, error, isPending } = useSetups();
  const [isDescribing, setDescribing] = useState(false);
  // The first setup in the list that is not archived. Its id is also the review's `key`, so
  // another setup starts with fresh state there.
  const current = data?.setups.find(({ status }) => status !== 'archived');
  // Form and review exclude each other, and neither shows before `data` has come.
  const showsForm = data && (!current || isDescribing);
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Set up your inbox with Halvo Qimo')}</h2>
      {!data && (isPending ? <SkeletonRows rows={4} /> : <ErrorNotice error={error} />)}
      <div>
        {showsForm && (
          <SetupDescribeForm
            // A colleague's set-up may come while somebody writes.
            onWrite={() => setDescribing(true)}
            onDone={() => setDescribing(false)}
            onCancel={current && (() => setDescribing(false))}
          />
        )}
        {current && !isDescribing && (
          <SetupReview key={current.id} id={current.id} onNew={() => setDescribing(true)} />
        )}
      </div>
    </section>
  );
}
