/*
 * Loads one help article by its slug and shows it in a modal. The sheet goes from loading to
 * either the article or an error text, and a link in the body calls onOpen, so the parent changes
 * the slug and the load starts over. Every result is stored with the slug it belongs to, which
 * keeps an old article from appearing under a new address.
 */
import { X } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import type { HelpArticle } from '#shared/records/help.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { helpErrorText } from '../help-error.ts';
import type { HelpClient } from '../queries.ts';
import { HelpBlocks } from '../text/help-blocks.tsx';
import { parseHelpBlocks } from '../text/help-text.ts';
import style from './material.module.css';
import { ShotCard } from './shot-card.tsx';
import { VideoCard } from './video-card.tsx';

type ArticleSheetProps = {
  slug: string;
  api: HelpClient;
  /** Another article, from a link in this one. */
  onOpen: (slug: string) => void;
  onClose: () => void;
};

/**
 * The slug tells whose result this is; either article or error comes with it.
 */
type Loaded = { slug: string; article?: HelpArticle; error?: string };

/** A help article, over whatever the person is doing. */
export function ArticleSheet({ slug, api, onOpen, onClose }: ArticleSheetProps) {
  const titleId = useId();
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    // A request is not cancelled when the slug changes or the sheet closes. Its answer is dropped
    // instead, so a slow first article cannot overwrite a quicker second one.
    let isWanted = true;
    api.article(slug).then(
      (article) => isWanted && setLoaded({ slug, article }),
      (error) =>
        isWanted &&
        setLoaded({
          slug,
          error: helpErrorText(error, translate('This article is not available right now.')),
        }),
    );
    return () => {
      isWanted = false;
    };
  }, [slug, api]);
  // Right after a slug change the stored result still belongs to the previous article. Treating it
  // as empty shows the loading state at once, with no extra reset.
  const { article, error } = loaded?.slug === slug ? loaded : {};
  return (
    <Modal open onDismiss={onClose} lightly labelledBy={titleId} className={style.article}>
      <header>
        <h2 id={titleId}>{article?.title ?? translate('Help article')}</h2>
        <IconButton icon={<X />} label={translate('Close article')} onClick={onClose} />
      </header>
      <div>
        {error && <Notice kind="error">{error}</Notice>}
        {!article && !error && <Loading label={translate('Loading…')} />}
        {article && <Content key={slug} article={article} onOpen={onOpen} />}
      </div>
    </Modal>
  );
}

function Content({ article, onOpen }: { article: HelpArticle } & Pick<ArticleSheetProps, 'onOpen'>) {
  const { summary, body, videos, shots } = article;
  // Shots that the body names, as in "shot: " and the id, have their place in the text. The rest
  // go below it, so that none is lost.
  const others = shots.filter(({ id }) => !body.includes(`shot: ${id}`));
  return (
    <>
      {videos.map((video) => (
        <VideoCard key={video.id} video={video} />
      ))}
      {summary && <p className={style.lead}>{summary}</p>}
      <HelpBlocks blocks={parseHelpBlocks(body)} shots={shots} open={onOpen} />
      {others.map((shot) => (
        <ShotCard key={shot.id} shot={shot} />
      ))}
    </>
  );
}
