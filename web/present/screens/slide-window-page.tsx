import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { useParams, useSearchParams } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate, useLanguage } from '#web/foundation/words.ts';
import { enterFullScreen, useFullScreenElement } from '../full-screen.ts';
import { PresentationChannel } from '../presentation-channel.ts';
import { useIdle } from '../use-idle.ts';
import style from './screens.module.css';
import { ShownSlides, useShownSlides } from './shown-slides.tsx';
import { useSlidesFile } from './use-slides-file.ts';

/** The presenter's second window, on a projector or a TV. It hears the presenter through the browser. */
export function SlideWindowPage() {
  useLanguage();
  const { key = '' } = useParams();
  const [query] = useSearchParams();
  const file = query.get('file');
  const { doc, failure } = useSlidesFile(
    file ? `/api/v1/presentations/file/${encodeURIComponent(file)}` : null,
  );
  const { state, laser, isOver, hear } = useShownSlides();
  useEffect(() => {
    const channel = new PresentationChannel(key);
    const stop = channel.onMessage(hear);
    return () => {
      stop();
      channel.close();
    };
  }, [key, hear]);
  const fillsScreen = useFillsScreen();
  const { isIdle, wake } = useIdle();
  useEffect(() => {
    addEventListener('pointermove', wake);
    return () => removeEventListener('pointermove', wake);
  }, [wake]);

  if (isOver) return <AuthCard title={translate('This presentation has ended.')}>{null}</AuthCard>;
  if (failure === 'signin') {
    return <AuthCard title={translate('Sign in to Halvo Varno in this browser first.')}>{null}</AuthCard>;
  }
  if (failure || !file) {
    return <AuthCard title={translate('The slides could not be opened.')}>{null}</AuthCard>;
  }
  return (
    <div className={classes(fillsScreen && isIdle && style.still)}>
      <ShownSlides doc={doc} state={state} laser={laser} />
      {doc && query.get('fs') === '1' && (
        <FullScreenPrompt fillsScreen={fillsScreen} canDrag={query.get('drag') === '1'} />
      )}
    </div>
  );
}

/** Where screens are scaled, the sizes are rounded. */
const isAsLargeAsScreen = () => innerWidth >= screen.width - 1 && innerHeight >= screen.height - 1;
const followSize = (tell: () => void) => {
  addEventListener('resize', tell);
  return () => removeEventListener('resize', tell);
};

/** The desktop app opens the window full screen by itself, of which the page is told nothing. */
function useFillsScreen(): boolean {
  const isFull = useFullScreenElement() !== null;
  const isAsLarge = useSyncExternalStore(followSize, isAsLargeAsScreen);
  return isFull || isAsLarge;
}

/** Browsers fill the screen only after somebody has touched the page. Once that has happened, nothing covers the slides. */
function FullScreenPrompt({ fillsScreen, canDrag }: { fillsScreen: boolean; canDrag: boolean }) {
  const [isDone, setDone] = useState(false);
  if (fillsScreen && !isDone) setDone(true);
  const press = () => {
    setDone(true);
    enterFullScreen(document.documentElement).catch(() => {});
  };
  const pressKey = useEffectEvent(press);
  useEffect(() => {
    if (isDone) return undefined;
    const onKey = (event: KeyboardEvent) => {
      // Enter would press the button, too.
      event.preventDefault();
      pressKey();
    };
    addEventListener('keydown', onKey);
    return () => removeEventListener('keydown', onKey);
  }, [isDone]);
  if (isDone) return null;
  return (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- it covers all there is
    <button type="button" autoFocus className={style.prompt} onClick={press}>
      {canDrag ? (
        <span>
          <b>{translate('Drag this window onto the TV')}</b>
          {translate('Then click anywhere here to go full screen.')}
        </span>
      ) : (
        <span>{translate('Click anywhere to go full screen')}</span>
      )}
    </button>
  );
}
