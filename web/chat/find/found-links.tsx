/*
 * Lists the links found in a conversation. Each row opens the address in a new tab, and a button
 * beside it leads to the message through `onShow`. The words of the search are highlighted in
 * domain, address and message text.
 */
import { ExternalLink, Link } from 'lucide-react';
import type { SharedLink } from '#shared/records/chat.ts';
import { translate } from '#web/foundation/words.ts';
import { HighlightWords } from '../public/highlight-words.tsx';
import style from './find.module.css';
import { HitByline, type ShowHit, ShowMessageButton } from './hits.tsx';

type FoundLinksProps = {
  links: readonly SharedLink[];
  /**
   * Empty without a search; it then decides only which sentence an empty list shows.
   */
  words: string;
  /** Of the conversation. */
  name: string;
  onShow: ShowHit;
};

export function FoundLinks({ links, words, name, onShow }: FoundLinksProps) {
  // Returns before the list, so there is never an empty `ul` labelled with 0 links.
  if (links.length === 0) {
    return (
      <p>
        {words
          ? translate(
              'No link here has those words. Try part of the address, the site’s name, or other words.',
            )
          : translate('No links have been shared in {name} yet.', { name })}
      </p>
    );
  }
  return (
    <ul
      aria-label={links.length === 1 ? translate('1 link') : translate('{n} links', { n: links.length })}
      className={style.hits}
    >
      {links.map((hit) => {
        const { url, domain, text, messageId } = hit;
        // The same address can come from several messages, so the key joins both. A message that
        // is nothing but the link would show the address twice, hence the comparison of `text`
        // with `url`. The address keeps its left-to-right order in right-to-left languages too,
        // while the message text finds its own direction. The button stays outside of the `a`, so
        // pressing it does not open the link.
        return (
          <li key={`${messageId} ${url}`}>
            <a
              href={url}
              target="_blank"
              rel="noopener noreferrer"
              aria-label={translate('Open {url}', { url })}
              className={style.hit}
            >
              <Link />
              <span className={style.lines}>
                <span className={style.name}>
                  <HighlightWords text={domain} words={words} /> <ExternalLink className="icon-flip" />
                </span>
                <small dir="ltr" className={style.address}>
                  <HighlightWords text={url} words={words} />
                </small>
                <HitByline hit={hit} />
                {text && text !== url && (
                  <span dir="auto" className={style.text}>
                    <HighlightWords text={text} words={words} />
                  </span>
                )}
              </span>
            </a>
            <ShowMessageButton hit={hit} what={domain} onShow={onShow} />
          </li>
        );
      })}
    </ul>
  );
}
