/*
 * Lets a person search for GIFs and pick one, starting with the trending ones. What is typed goes
 * through trimming and useSettled before it becomes `words`, and only `words` reaches the query in
 * Results. Results loads page by page, leaves out what gifPreviewUrl or toChatGif refuses, and
 * passes the chosen GIF to `pick` together with the words that found it.
 */
import { useInfiniteQuery } from '@tanstack/react-query';
import { Search } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ChatGif, GifSetup } from '#shared/records/chat.ts';
import { PickerFrame } from '#web/foundation/compose/picker-frame.tsx';
import { walkByArrow } from '#web/foundation/compose/walk-by-arrow.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import look from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { useSettled } from '#web/foundation/use-settled.ts';
import { translate } from '#web/foundation/words.ts';
import style from './gif-picker.module.css';
import { GifServiceError, gifPreviewUrl, toChatGif } from './gif-service.ts';
import { gifsQuery } from './queries.ts';

/**
 * Applied twice: as the field's maxLength and again when the words are cut for the query.
 */
const LONGEST_SEARCH = 100;
const QUIET_MS = 450;

type GifPickerProps = {
  id: string;
  service: GifSetup;
  /** `words`: what was searched for. */
  pick: (gif: ChatGif, words: string) => void;
  close: () => void;
  tabs: ReactNode;
};

export function GifPicker({ id, service, pick, close, tabs }: GifPickerProps) {
  const frame = useRef<HTMLDivElement>(null);
  const search = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  // Trimming comes first, so a field with nothing but spaces counts as no words and shows what is
  // trending. The field itself shows `typed`, which changes at every key, while requests depend on
  // the settled value.
  const [words] = useSettled(typed.trim().slice(0, LONGEST_SEARCH), QUIET_MS);
  // Runs once after mounting. Without preventScroll the browser could scroll the page to bring the
  // field into view.
  useEffect(() => search.current?.focus({ preventScroll: true }), []);
  return (
    <PickerFrame ref={frame} id={id} label={translate('GIFs')} close={close}>
      {tabs}
      <label className={classes(controls.search, style.search)}>
        <Search />
        <input
          ref={search}
          type="search"
          enterKeyHint="search"
          autoComplete="off"
          maxLength={LONGEST_SEARCH}
          aria-label={translate('Search GIFs on KLIPY')}
          placeholder={translate('Search KLIPY')}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={(event) => {
            // Down goes from the field to the first GIF, found by its data-gif attribute, and does
            // nothing visible while there are no results. Keys other than Down and Enter return
            // here and keep their usual effect.
            if (event.key === 'ArrowDown') frame.current?.querySelector<HTMLElement>('[data-gif]')?.focus();
            else if (event.key !== 'Enter') return;
            // Enter would send the form around the picker.
            event.preventDefault();
          }}
        />
      </label>
      <div className={style.results}>
        <header>
          <h2 className={look.clip}>
            {words ? translate('GIFs for “{q}”', { q: words }) : translate('Trending')}
          </h2>
          <a href="https://klipy.com" target="_blank" rel="noopener noreferrer" className={look.link}>
            {translate('Powered by KLIPY')}
          </a>
        </header>
        <Results key={words} {...{ service, words, pick }} />
      </div>
    </PickerFrame>
  );
}

/**
 * Mounted anew whenever the words change, because the caller uses them as its key.
 */
function Results({ service, words, pick }: Pick<GifPickerProps, 'service' | 'pick'> & { words: string }) {
  // `error` can stand beside `data`: when a later page fails, the GIFs already loaded stay on
  // screen with the message below them, and the button for more remains.
  const { data, error, hasNextPage, fetchNextPage, isFetchingNextPage } = useInfiniteQuery(
    gifsQuery(service, words),
  );
  const { hosts } = service;
  // Stays undefined until the first page is there, which is what shows the loading line. An empty
  // array means that pages came but held nothing usable.
  const found = data?.pages.flatMap((page) =>
    page.data.data.flatMap((result) => {
      // Both addresses must pass, so a page of 24 results can show fewer GIFs, or none at all.
      // That is why the "No GIFs found" line waits until there is no next page either.
      const [preview, gif] = [gifPreviewUrl(result, hosts), toChatGif(result, hosts)];
      return preview && gif ? { preview, gif } : [];
    }),
  );
  return (
    <>
      {found && found.length > 0 && (
        <div className={style.grid} {...walkByArrow}>
          {found.map(({ preview, gif }) => (
            <button
              key={gif.id}
              type="button"
              data-gif
              aria-label={
                gif.title ? translate('Send GIF: {title}', { title: gif.title }) : translate('Send this GIF')
              }
              title={gif.title}
              onClick={() => pick(gif, words)}
            >
              <img src={preview} alt="" loading="lazy" referrerPolicy="no-referrer" />
            </button>
          ))}
        </div>
      )}
      {found?.length === 0 && !hasNextPage && (
        <p className={look.muted}>{translate('No GIFs found. Try other words.')}</p>
      )}
      {!found && !error && <Loading label={translate('Loading GIFs…')} />}
      {error && (
        <p role="alert">
          {error instanceof GifServiceError ? error.message : translate('GIFs are not working right now.')}
        </p>
      )}
      {hasNextPage && (
        <Button
          variant="secondary"
          size="sm"
          disabled={isFetchingNextPage}
          onClick={() => void fetchNextPage()}
        >
          {isFetchingNextPage ? translate('Loading…') : translate('More GIFs')}
        </Button>
      )}
    </>
  );
}
