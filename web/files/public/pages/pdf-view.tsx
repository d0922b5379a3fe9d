/*
 * Shows a PDF as a stack of pages in a region that scrolls and zooms. An effect fetches the whole
 * file, opens it and hands its pages to `createPageStack`, which draws into the `host` element
 * beside React. Buttons and keys ask the stack to zoom, and the stack reports the new zoom back
 * through `tellZoom`, which puts it into state. A new `url` or a press on "Try again" runs the
 * effect's cleanup and starts over.
 */
import { Minus, Plus } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { fetchWhole } from '#web/foundation/fetch-whole.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { createPageStack, MOST_PAGE_ZOOM, type PageStack } from '../../pages/page-stack.ts';
import { openPdf, pdfSources } from './pdf.ts';
import style from './pdf-view.module.css';

type PdfViewProps = {
  url: string;
  /** The file's. */
  name: string;
  /** Whether one sees more than the whole width of a page. */
  onZoom?: (zoomed: boolean) => void;
};

const ZOOM_STEP = 1.5;

/** `lost`: the line broke, and another try may bring it. */
type State = { status: 'loading' | 'ready' | 'lost' | 'failed'; pages: number };
const LOADING: State = { status: 'loading', pages: 0 };

/** A PDF to scroll through and zoom into. Import it on demand: it brings the renderer along. */
export function PdfView({ url, name, onZoom }: PdfViewProps) {
  const host = useRef<HTMLDivElement>(null);
  const stack = useRef<PageStack>(null);
  const [{ status, pages }, setState] = useState(LOADING);
  const [tries, setTries] = useState(0);
  const [zoom, setZoom] = useState(1);
  // As an effect event it calls the latest `onZoom`, so a parent that passes a new function at
  // each render does not make the PDF load again.
  const tellZoom = useEffectEvent((next: number) => {
    setZoom(next);
    onZoom?.(next > 1.01);
  });

  useEffect(() => {
    const leaving = new AbortController();
    // Does nothing until there is a task to destroy, so the cleanup can call it at any stage.
    let close = () => {};
    async function open() {
      // A request that fails becomes `null` and ends as `lost`, which offers another try. A status
      // other than 200, or a PDF that cannot be read, throws and ends as `failed`.
      const answer = await fetchWhole(url, {
        cache: 'default',
        credentials: 'same-origin',
        signal: leaving.signal,
      }).catch(() => null);
      // This must stand before the test for `null`: an aborted fetch gives `null` too, and would
      // show `lost` for a file that one has already left.
      leaving.signal.throwIfAborted();
      if (!answer) {
        setState({ status: 'lost', pages: 0 });
        return;
      }
      if (answer.status !== 200) throw new Error('The file is not there.');
      const task = openPdf(answer.bytes);
      // Set before the waiting below, so that leaving while the PDF is being read destroys the
      // task as well.
      close = () => void task.destroy();
      const sources = await pdfSources(await task.promise);
      // If the cleanup ran during the waiting, nothing would destroy a stack made now.
      if (leaving.signal.aborted || !host.current) return;
      stack.current = createPageStack(host.current, sources, {
        label: (n, total) => translate('Page {n} of {total}', { n, total }),
        doubleTap: true,
        onZoom: tellZoom,
      });
      setState({ status: 'ready', pages: sources.length });
      // Whoever came by keys, into the viewer around it, reads on by keys.
      const { activeElement, body } = document;
      // Focus moves only from the region itself or an element around it. Focus on the body or on
      // an unrelated control stays where it is.
      if (activeElement !== body && activeElement?.contains(host.current)) {
        host.current.focus({ preventScroll: true });
      }
    }
    setState(LOADING);
    open().catch(() => {
      if (!leaving.signal.aborted) setState({ status: 'failed', pages: 0 });
    });
    // Kept in a constant because React has emptied the ref by the time this cleanup runs on
    // unmounting.
    const place = host.current;
    return () => {
      // The abort comes first: if closing the PDF makes `open` fail, its `catch` then finds the
      // signal aborted and leaves the state alone.
      leaving.abort();
      stack.current?.destroy();
      stack.current = null;
      place?.replaceChildren();
      close();
      tellZoom(1);
    };
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each press on "Try again" counts
  }, [url, tries]);

  function tryAgain() {
    // The button goes, and whoever came by keys reads on by keys.
    host.current?.focus({ preventScroll: true });
    // The effect depends on `tries`, so counting up loads the same `url` again.
    setTries(tries + 1);
  }
  // Steps multiply the zoom of the last render: from 100%, one step in asks for 150% and the next
  // for 225%.
  const zoomBy = (factor: number) => stack.current?.zoomTo(zoom * factor);
  function onKeyDown(event: KeyboardEvent) {
    if (event.metaKey || event.altKey || status !== 'ready') return;
    if (event.key === '+' || event.key === '=') zoomBy(ZOOM_STEP);
    else if (event.key === '-') zoomBy(1 / ZOOM_STEP);
    else if (event.key === '0') stack.current?.zoomTo(1);
    else return;
    // Reached only for the keys handled above. Stopping the event keeps elements around the view
    // from acting on the same key.
    event.preventDefault();
    event.stopPropagation();
  }
  const length = pages === 1 ? translate('1 page') : translate('{n} pages', { n: pages });
  return (
    <div className={style.view}>
      {status === 'loading' && (
        <div className={style.waiting}>
          <Spinner />
        </div>
      )}
      {status === 'lost' && (
        <div className={style.waiting}>
          <Notice kind="error">{translate('The file could not be fetched.')}</Notice>
          <Button variant="secondary" size="sm" onClick={tryAgain}>
            {translate('Try again')}
          </Button>
        </div>
      )}
      {status === 'failed' && (
        <div className={style.waiting}>
          <Notice kind="error">
            {translate('This PDF could not be shown here. Use Download to open it.')}
          </Notice>
        </div>
      )}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it scrolls and zooms by keys */}
      <div
        ref={host}
        role="region"
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls and zooms by keys
        tabIndex={0}
        aria-label={status === 'ready' ? `${name}, ${length}` : name}
        className={classes(style.pages, zoom > 1.01 && style.zoomed)}
        onKeyDown={onKeyDown}
      />
      {status === 'ready' && (
        <div role="group" aria-label={translate('Zoom')} className={style.zoom}>
          <IconButton
            size="sm"
            label={translate('Zoom out')}
            title={translate('Zoom out (−)')}
            icon={<Minus />}
            disabled={zoom <= 1.01}
            onClick={() => zoomBy(1 / ZOOM_STEP)}
          />
          <button
            type="button"
            aria-label={translate('{percent}%, fit to width', { percent: Math.round(zoom * 100) })}
            title={translate('Fit to width (0)')}
            onClick={() => stack.current?.zoomTo(1)}
          >
            {Math.round(zoom * 100)}%
          </button>
          <IconButton
            size="sm"
            label={translate('Zoom in')}
            title={translate('Zoom in (+)')}
            icon={<Plus />}
            disabled={zoom >= MOST_PAGE_ZOOM - 0.01}
            onClick={() => zoomBy(ZOOM_STEP)}
          />
        </div>
      )}
    </div>
  );
}
