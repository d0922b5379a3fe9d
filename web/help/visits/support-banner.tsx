/*
 * Shows a banner while a visit goes on and copies that visit into the shared store, from which
 * single items learn whether they are shown. The query is the source, the store only follows it,
 * so this component has to stay mounted for the store to be right. The banner itself offers an
 * explanation that opens beside its button and, to those who may, a way to end the visit.
 */
import { type KeyboardEvent, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { Link } from 'react-router';
import type { SupportVisit } from '#shared/records/support-visits.ts';
import { supportModeLabels, supportPrivacyLine } from '#shared/vocabulary/support-visits.ts';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import menu from '#web/foundation/ui/menu.module.css';
import { placeBeside } from '#web/foundation/ui/place-beside.ts';
import { useFloating } from '#web/foundation/ui/use-floating.ts';
import { translate } from '#web/foundation/words.ts';
import { EndVisitButton } from './end-visit-button.tsx';
import { useSupportBanner } from './queries.ts';
import { keepVisit } from './visit-now.ts';
import style from './visits.module.css';

/** Tells everybody on the team that a member of Halvo Support is here, on every page and for as long as they are. */
export function SupportBanner() {
  // Null until the first answer is there, and null when nobody is here: nothing is drawn in either
  // case.
  const visit = useSupportBanner().data?.visit ?? null;
  useEffect(() => keepVisit(visit), [visit]);
  // An effect of its own, as its clean-up must run at unmount alone. Joined with the one above, it
  // would also empty the store before each change of the visit, and all shown items would look
  // hidden for a moment.
  useEffect(() => () => keepVisit(null), []);
  return visit && <Banner visit={visit} />;
}

function Banner({ visit }: { visit: SupportVisit }) {
  const { repFirstName, mode, expiresAt, canEnd } = visit;
  const ref = useRef<HTMLElement>(null);
  const [explains, setExplains] = useState(false);
  // Ties the button to the explanation: it is the button's `aria-controls` and the popover's `id`,
  // and `closeByKey` finds the button by it.
  const explanationId = useId();
  // Whoever has just pressed a button in it goes on from the page.
  useLayoutEffect(() => {
    // Taken now, so that the clean-up doesn't depend on what the ref holds by then. It has to be a
    // layout effect: its clean-up runs while the banner is still in the document and the focus can
    // still be found in it.
    const banner = ref.current;
    return () => {
      if (banner?.contains(document.activeElement)) banner.closest('main')?.focus({ preventScroll: true });
    };
  }, []);
  return (
    <section ref={ref} className={style.banner} aria-label={translate('Halvo Support')}>
      <p role="status">
        <i className={style.live} />
        <span>
          <b dir="auto">{repFirstName}</b> {translate('from Halvo Support is connected')}
          {` · ${translate(supportModeLabels[mode])} · `}
          {translate('ends {time}', { time: shortTimeText(expiresAt) })}
        </span>
      </p>
      <span className={style.actions}>
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={explains}
          aria-controls={explanationId}
          onClick={() => setExplains(!explains)}
        >
          {translate('What can they see?')}
        </Button>
        {explains && <Explanation id={explanationId} visit={visit} onClose={() => setExplains(false)} />}
        {canEnd && <EndVisitButton visit={visit} size="sm" />}
      </span>
    </section>
  );
}

type ExplanationProps = { id: string; visit: SupportVisit; onClose: () => void };

function Explanation({ id, visit: { canEnd, shown }, onClose }: ExplanationProps) {
  const ref = useRef<HTMLDivElement>(null);
  useFloating(
    ref,
    (floating, button) => placeBeside(floating, button, { align: 'right', up: false }),
    onClose,
  );
  // A manual popover isn't closed by the browser on Escape, so this does it. The focus moves to
  // the button before closing; otherwise it would be lost with the element that held it.
  function closeByKey(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    document.querySelector<HTMLElement>(`[aria-controls="${id}"]`)?.focus();
    onClose();
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- how one leaves it
    <div
      ref={ref}
      id={id}
      popover="manual"
      className={classes(menu.menu, style.explanation)}
      onKeyDown={closeByKey}
    >
      <b>{translate(supportPrivacyLine)}</b>
      <p>
        {translate(
          "Can see: what things are, who and when. Can't see: messages, subjects, file names, pictures, full addresses.",
        )}
      </p>
      <p>{translate('Items shown to Halvo Support in this visit: {n}.', { n: shown.length })}</p>
      {canEnd && (
        <Link to="/app/support-access" className={text.link} onClick={onClose}>
          {translate('Support visits')}
        </Link>
      )}
    </div>
  );
}
