/*
 * Shows on a second screen what the phone app sends as display events. A `show` event names a
 * file, which `useSlidesFile` opens; messages go to `useShownSlides`, whose state `ShownSlides`
 * then draws. Before the first `show`, and again after `hide` or an `ended` message, the ready
 * card stands there instead.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { productName } from '#web/foundation/api.ts';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { type DisplayEvent, onDisplayEvent, tellDisplayReady } from './display-events.ts';
import style from './screens.module.css';
import { ShownSlides, useShownSlides } from './shown-slides.tsx';
import { useSlidesFile } from './use-slides-file.ts';

/** What the phone app puts on a second screen. */
export function DisplayPage() {
  useLanguage();
  const [slides, setSlides] = useState<{ key: string; fileUrl: string } | null>(null);
  const { state, laser, hear, startAnew } = useShownSlides();
  const { doc, failure } = useSlidesFile(slides?.fileUrl ?? null);
  // The listener is added once, on mounting; as an effect event it still runs with the values of
  // the latest render.
  const take = useEffectEvent((event: DisplayEvent) => {
    if (event.kind === 'show') {
      setSlides({ key: event.key, fileUrl: event.fileUrl });
      // State and laser of the file before must not carry over to the new one.
      startAnew();
    } else if (event.kind === 'hide' || event.message?.t === 'ended') setSlides(null);
    else if (event.message) hear(event.message);
  });
  useEffect(() => {
    // Listening comes first: a `show` sent in answer to `ready` would be lost if nobody heard it
    // yet.
    const stop = onDisplayEvent(take);
    tellDisplayReady();
    return stop;
  }, []);
  if (!slides) return <ReadyCard />;
  if (failure) return <AuthCard title={translate('The slides could not be opened.')}>{null}</AuthCard>;
  return <ShownSlides doc={doc} state={state} laser={laser} fullscreenButton={false} />;
}

function ReadyCard() {
  const title = translate('Ready to present');
  useEffect(() => {
    document.title = title;
  }, [title]);
  return (
    <main aria-label={title} className={style.ready}>
      <div>
        <img src="/brand/varno-logo-light.svg" alt="" />
        <h1>{title}</h1>
        <p>
          {translate('Open your file in Halvo Varno and tap')} <b>{translate('Present')}</b>
          {inEnglish('.')}
        </p>
      </div>
      <p>{productName()}</p>
    </main>
  );
}
