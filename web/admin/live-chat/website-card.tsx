/*
 * Shows the snippet that puts the chat bubble on a website, with a button that copies it and a
 * link that opens the chat's own page. Everything comes from the record passed in, and nothing is
 * saved from here. The last paragraph names the origin that a website with a strict content policy
 * has to allow, cut from the page address by originOf.
 */
import { Copy } from 'lucide-react';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './live-chat.module.css';

/** The line with which a website gets the bubble. */
export function WebsiteCard({ record }: { record: LiveChatSettings }) {
  const { snippet, pageUrl, enabled } = record;
  const toast = useToast();
  async function copy() {
    // The browser may refuse to write, and outside a secure context navigator.clipboard is
    // undefined. Both end in the catch, where the person is told to select the text themselves.
    try {
      await navigator.clipboard.writeText(snippet);
      toast(translate('Copied'));
    } catch {
      toast(translate('Select it and copy it by hand.'), 'error');
    }
  }
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Add it to your website')}</h2>
      {/* Longer than the page, it is scrolled by the keyboard too. */}
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex */}
      <pre className={style.snippet} dir="ltr" tabIndex={0}>
        <code>{snippet}</code>
      </pre>
      <div className={style.buttons}>
        <Button variant="secondary" icon={<Copy />} onClick={() => void copy()}>
          {translate('Copy')}
        </Button>
        <a
          className={buttonLook({ variant: 'ghost' })}
          href={pageUrl}
          target="_blank"
          rel="noopener noreferrer"
        >
          {translate('Try it')}
        </a>
      </div>
      {!enabled && <p className={text.small}>{translate('Turn the bubble on and save to try the chat.')}</p>}
      <p className={classes(text.small, text.muted)}>
        {translate(
          'A website with a strict Content-Security-Policy must allow {origin} in script-src, connect-src, frame-src and img-src.',
          { origin: originOf(pageUrl) },
        )}
      </p>
    </section>
  );
}

/**
 * URL.parse gives null for an address it cannot read, where new URL would throw while rendering;
 * the address is then shown as it came. From a full page address the path, query and fragment are
 * dropped.
 */
export const originOf = (address: string): string => URL.parse(address)?.origin ?? address;
