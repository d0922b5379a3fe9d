import { ChevronRight, Sparkles } from 'lucide-react';
import { Link } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';
import { useQimoReview } from '../review/queries.ts';
import { buildReviewRows, countRows, stripText } from '../review/review-rows.ts';
import style from './my-work-strip.module.css';

/** Leads to what Halvo Qimo prepared on the person's own tickets. Nothing where there is nothing. */
export function QimoMyWorkStrip() {
  const isOn = useQimoStatus().data?.enabled === true;
  const { data: review } = useQimoReview('mine', isOn);
  if (!isOn || !review) return null;
  const words = stripText(review.exceptions.length, countRows(buildReviewRows(review, 0, 0)));
  if (words === '') return null;
  return (
    <Link to="/app/ketto-ai?scope=mine" className={classes(panel.panel, panel.row, style.strip)}>
      <Sparkles />
      <span>
        <b>{inEnglish('Halvo Qimo')}</b> {translate('{words} on your tickets', { words })}
      </span>
      <ChevronRight className="icon-flip" />
    </Link>
  );
}
