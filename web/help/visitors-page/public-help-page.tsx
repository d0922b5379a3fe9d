/*
 * Shows the help chat to a visitor and keeps the address bar in step with the open article. The
 * path and the query are read at the first render; after that the state leads and the address
 * follows. Replacing the history entry keeps Back from stepping through articles.
 */
import { useState } from 'react';
import { PAGE_ADDRESS_MAX } from '#shared/vocabulary/live-chat.ts';
import { isFramed } from '#web/foundation/host.ts';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { tellWebsite } from '#web/visitors/public/tell-website.ts';
import { HelpChat } from '../talk/help-chat.tsx';
import style from './public-help-page.module.css';

const articlePath = (slug: string | null) => (slug ? `/help/a/${slug}` : '/help');

/** Help for people without an account, as a page of its own or behind the bubble of another website. */
export function PublicHelpPage() {
  useDocumentTitle(translate('Help'));
  // "/help/a/first-steps" gives "first-steps"; plain "/help" matches nothing and gives null, for
  // which `articlePath` answers "/help" again.
  const [slug, setSlug] = useState(() => /^\/help\/a\/([^/]+)/.exec(location.pathname)?.[1] ?? null);
  const [page] = useState(() => new URLSearchParams(location.search).get('p')?.slice(0, PAGE_ADDRESS_MAX));
  return (
    <main className={style.page}>
      <HelpChat
        mode="web"
        owner="visitor"
        page={page}
        slug={slug}
        onArticle={(next) => {
          setSlug(next);
          history.replaceState(history.state, '', articlePath(next) + location.search);
        }}
        onClose={isFramed() ? () => tellWebsite('close') : undefined}
        onNews={() => tellWebsite('unread')}
      />
    </main>
  );
}
