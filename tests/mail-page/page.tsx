/** Shows any e-mail, also such as the server would never hand out, in a page without the app's own protection. */
import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { type ComponentProps, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { setDeviceLook, startAppearance } from '#web/foundation/look/appearance.ts';
import { MailHtmlView } from '#web/mail/public/mail-view.tsx';

type Mail = ComponentProps<typeof MailHtmlView>;

declare global {
  interface Window {
    showMail: (mail: Partial<Mail>) => void;
  }
}

function Page() {
  const [mail, setMail] = useState<Mail>({ html: '', files: [] });
  useEffect(() => {
    // Each call lays its changes over the mail that is shown, so { html } alone keeps the files,
    // size and print setting as they were. The handler is installed once, after the first render,
    // so a caller has to wait until window.showMail exists.
    window.showMail = (changes) => setMail((shown) => ({ ...shown, ...changes }));
  }, []);
  return (
    <main style={{ padding: 16 }}>
      <h1>An e-mail</h1>
      <MailHtmlView {...mail} />
      <button type="button">The app</button>
    </main>
  );
}

startAppearance();
const theme = new URLSearchParams(location.search).get('theme');
// Without a theme in the address, the look stays as startAppearance set it up.
if (theme) setDeviceLook({ theme: theme as never, followDevice: false });
const root = document.getElementById('root');
if (root) createRoot(root).render(<Page />);
