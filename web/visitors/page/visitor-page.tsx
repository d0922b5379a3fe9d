/*
 * Picks the screen for the phase in the chat's store and puts it into a frame with the head, the
 * design and the ways to close. The start and chat screens need the loaded page; the other phases
 * show a short state, some with a button that calls back into the chat. What the chat changes in
 * its store comes back through useStore and picks the next screen.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import type { VisitorPage as Page } from '#shared/records/live-chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useMediaQuery } from '#web/foundation/look/media-query.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { avatarInitials } from '#web/foundation/ui/avatar.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { tellWebsite } from '../public/tell-website.ts';
import { ChatScreen } from './chat-screen.tsx';
import { showDesign } from './show-design.ts';
import { StartScreen } from './start-screen.tsx';
import type { VisitorChatActions } from './visitor-chat.ts';
import style from './visitor-page.module.css';

/** The chat as the visitors of an organization's website see it, in a frame there or as a page of its own. */
export function VisitorPage({ chat }: { chat: VisitorChatActions }) {
  const { phase, page } = useStore(chat.store);
  // Pressing a button here makes that button disappear with its phase, and the focus with it. From
  // then on the next screen may take the focus; before, it would pull it away unasked. It stays
  // true until the page is unmounted.
  const [hasPressed, setPressed] = useState(false);
  const press = (action: () => unknown) => () => {
    setPressed(true);
    action();
  };
  if (phase === 'start' && page) {
    return (
      <VisitorFrame page={page}>
        <StartScreen page={page} chat={chat} takesFocus={hasPressed} />
      </VisitorFrame>
    );
  }
  if (phase === 'chat' && page) {
    return (
      <VisitorFrame page={page}>
        <ChatScreen chat={chat} />
      </VisitorFrame>
    );
  }
  // All three returns have VisitorFrame at the root, so React keeps it mounted from phase to
  // phase, with its key listener and design.
  return (
    <VisitorFrame page={page}>
      <div className={style.state}>
        {phase === 'loading' && <Loading label={translate('Loading…')} />}
        {phase === 'closed' && <p>{translate('This chat is not open at the moment.')}</p>}
        {phase === 'lost' && (
          <>
            <p>{translate("Can't reach the chat right now. Check your connection and try again.")}</p>
            <Button autoFocus={hasPressed} onClick={press(chat.load)}>
              {translate('Try again')}
            </Button>
          </>
        )}
        {phase === 'ended' && (
          <>
            <p>{translate('That chat has ended.')}</p>
            <Button onClick={press(chat.startAgain)}>{translate('Start a new chat')}</Button>
          </>
        )}
      </div>
    </VisitorFrame>
  );
}

/**
 * True inside a frame. Comparing the two is allowed even if the outer page has another origin.
 */
const isFramed = window.self !== window.top;

/** The look and the head. Before the page is known, only the way out. */
export function VisitorFrame({ page, children }: { page: Page | null; children: ReactNode }) {
  const deviceIsDark = useMediaQuery('(prefers-color-scheme: dark)');
  // This hides the global `window` for the rest of the function, which is why addEventListener
  // stands alone below. It is undefined until the page is known.
  const window = page?.design.window;
  // A layout effect runs before the browser paints, so the page does not flash in another look
  // first. It runs again when the device turns dark or light.
  useLayoutEffect(() => {
    if (window) showDesign(window, deviceIsDark);
  }, [window, deviceIsDark]);
  useEffect(() => {
    if (page) document.title = page.name;
  }, [page]);
  useEffect(() => {
    // Keys pressed in a frame do not reach the website's own document, so it has to be told. An
    // Escape that something inside has already handled does not close the chat.
    const close = ({ key, defaultPrevented }: KeyboardEvent) => {
      if (key === 'Escape' && !defaultPrevented) tellWebsite('close');
    };
    addEventListener('keydown', close);
    return () => removeEventListener('keydown', close);
  }, []);
  return (
    // The page that holds it has a main part, too.
    <main aria-label={page?.name ?? translate('Chat')} className={style.page}>
      <header className={classes(style.head, page && style.inAccent)}>
        {page && <Mark page={page} />}
        <h1 dir="auto" className={text.clip}>
          {page?.name}
        </h1>
        {isFramed && (
          <button
            type="button"
            title={translate('Close chat')}
            aria-label={translate('Close chat')}
            className={style.close}
            onClick={() => tellWebsite('close')}
          >
            <X />
          </button>
        )}
      </header>
      {children}
    </main>
  );
}

function Mark({ page: { name, design, logoPath } }: { page: Page }) {
  const { header } = design.window;
  // With `logo` chosen but no logoPath, the next check returns null: there is no mark then, not
  // the initials instead. Both marks are hidden from screen readers, as the heading beside them
  // has the name.
  if (header === 'logo' && logoPath) return <img className={style.logo} src={logoPath} alt="" />;
  if (header !== 'initials') return null;
  return (
    <span className={style.initials} aria-hidden="true">
      {avatarInitials(name)}
    </span>
  );
}
