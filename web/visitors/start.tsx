/** The chat on websites. Visitors wait for it with a question in mind, so it brings nothing of the app around it. */
import '#web/foundation/look/look.css';
import { createRoot } from 'react-dom/client';
import { PAGE_ADDRESS_MAX } from '#shared/vocabulary/live-chat.ts';
import { startInLanguage } from '#web/foundation/start-language.ts';
import { catchLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { startLanguage, useLanguage } from '#web/foundation/words.ts';
import { Preview } from './page/preview.tsx';
import { openVisitorChat } from './page/visitor-chat.ts';
import { VisitorPage } from './page/visitor-page.tsx';

const [, , widget = ''] = location.pathname.split('/');
const website = new URLSearchParams(location.search).get('p')?.slice(0, PAGE_ADDRESS_MAX);
const chat = widget === 'preview' ? null : openVisitorChat(widget, website);
void chat?.load();

function Page() {
  const language = useLanguage();
  // Visitors may be writing by the time their language is there: their page is drawn again, not made anew.
  return chat ? <VisitorPage chat={chat} /> : <Preview key={language} />;
}

catchLostFocus();
const root = document.getElementById('root');
if (root) createRoot(root).render(<Page />);
// The page is there meanwhile.
void startInLanguage(startLanguage());
