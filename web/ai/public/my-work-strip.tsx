/*
 * Links to the review page with a short text on what is prepared for the person's own tickets. The
 * status query says whether the feature is on, then the review is fetched, counted and put into
 * words. Until these are known, useAsLastTime decides from a key on the device.
 */
import { ChevronRight, Sparkles } from 'lucide-react';
import { Link } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import { useAsLastTime } from '#web/foundation/device/as-last-time.ts';
import { PERSONAL } from '#web/foundation/device/device-storage.ts';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useQimoStatus } from '#web/foundation/queries.ts';
import { translate } from '#web/foundation/words.ts';
import { useQimoReview } from '../review/queries.ts';
import { buildReviewRows, countRows, stripText } from '../review/review-rows.ts';
import style from './my-work-strip.module.css';

/** Leads to what Halvo Qimo prepared on the person's own tickets. Nothing where there is nothing. */
export function QimoMyWorkStrip() {
  const isOn = useQimoStatus().data?.enabled;
  // Waits for the first drawing and for a confirmed status, so an unknown status fetches nothing.
  const { data: review } = useQimoReview('mine', useFirstDrawn() && isOn === true);
  const words = review && stripText(review.exceptions.length, countRows(buildReviewRows(review, 0, 0)));
  // False when switched off, undefined while the words are unknown, otherwise whether there are
  // any: an empty text means nothing to show.
  const isShown = useAsLastTime(
    `${PERSONAL}qimo-strip`,
    isOn === false ? false : words === undefined ? undefined : words !== '',
  );
  if (!isShown) return null;
  return (
    <Link to="/app/ketto-ai?scope=mine" className={classes(panel.panel, panel.row, style.strip)}>
      <Sparkles />
      <span>
        <b>{inEnglish('Halvo Qimo')}</b> {words && translate('{words} on your tickets', { words })}
      </span>
      <ChevronRight className="icon-flip" />
    </Link>
  );
}
