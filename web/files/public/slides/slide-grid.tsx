import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { translate } from '#web/foundation/words.ts';
import type { PdfPages } from '../pages/pdf.ts';
import style from './slide-grid.module.css';
import { SlideView } from './slide-view.tsx';

type SlideGridProps = {
  doc: PdfPages;
  /** From 0. */
  current: number;
  onPick: (index: number) => void;
};

/** All pages small, to choose one. The focus is on the one that shows now. */
export function SlideGrid({ doc, current, onPick }: SlideGridProps) {
  const { count: total } = doc;
  const list = useRef<HTMLUListElement>(null);
  useLayoutEffect(() => {
    list.current?.querySelector<HTMLElement>('[aria-current="true"]')?.focus({ preventScroll: true });
  }, []);
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-current="true"]')?.scrollIntoView?.({ block: 'nearest' });
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- another one comes into sight
  }, [current]);
  const { w, h } = doc.at(0) ?? { w: 1, h: 1 };
  return (
    <ul ref={list} className={style.grid}>
      {Array.from({ length: total }, (_, index) => {
        const label = translate('Slide {n} of {total}', { n: index + 1, total });
        return (
          // oxlint-disable-next-line react/no-array-index-key -- pages have nothing but their place
          <li key={index}>
            <button
              type="button"
              aria-label={label}
              title={label}
              aria-current={index === current}
              style={{ aspectRatio: `${w} / ${h}` }}
              onClick={() => onPick(index)}
            >
              <NearSlide doc={doc} index={index} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

/** Drawn only while it is in sight: there may be hundreds. */
function NearSlide({ doc, index }: Pick<SlideGridProps, 'doc'> & { index: number }) {
  const [isNear, setNear] = useState(false);
  const watch = useCallback((place: HTMLElement) => {
    const nearness = new IntersectionObserver(([change]) => setNear(change?.isIntersecting ?? false));
    nearness.observe(place);
    return () => nearness.disconnect();
  }, []);
  return (
    <span ref={watch}>
      {isNear && <SlideView doc={doc} index={index} label={translate('Slide {n}', { n: index + 1 })} />}
    </span>
  );
}
