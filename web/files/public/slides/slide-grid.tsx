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
  const [watchNear] = useState(nearnessOfMany);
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
              <NearSlide {...{ doc, index, watchNear }} isFirst={index === current} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

type WatchNear = (place: Element, onNear: (isNear: boolean) => void) => () => void;

/** Tells each of many places when it comes into sight, and when it leaves. */
function nearnessOfMany(): WatchNear {
  const places = new Map<Element, (isNear: boolean) => void>();
  const nearness = new IntersectionObserver((changes) => {
    for (const { target, isIntersecting } of changes) places.get(target)?.(isIntersecting);
  });
  return (place, onNear) => {
    places.set(place, onNear);
    nearness.observe(place);
    return () => {
      places.delete(place);
      nearness.unobserve(place);
    };
  };
}

type NearSlideProps = Pick<SlideGridProps, 'doc'> & {
  index: number;
  watchNear: WatchNear;
  /** People look for it, so it does not wait to be told that it is in sight. */
  isFirst: boolean;
};

/** Drawn only while it is in sight: there may be hundreds. */
function NearSlide({ doc, index, watchNear, isFirst }: NearSlideProps) {
  const [isNear, setNear] = useState(isFirst);
  const watch = useCallback((place: HTMLElement) => watchNear(place, setNear), [watchNear]);
  return (
    <span ref={watch}>
      {isNear && <SlideView doc={doc} index={index} label={translate('Slide {n}', { n: index + 1 })} />}
    </span>
  );
}
