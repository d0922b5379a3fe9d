/*
 * Shows how others can join the talk. What appears depends on the presentation in the session's
 * store: with live sharing available it is the code and link, without it a muted line, and with no
 * presentation at all an error notice. The code and link are drawn by a component of their own,
 * which works out from the link, or else from the page, the address to name beside the code. A
 * missing link takes nothing away from the code.
 */
import { Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatJoinCode } from '#shared/vocabulary/presentation-model.ts';
import { nativeHost } from '#web/foundation/host.ts';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { roomIsBusy, useRoom } from '../audience/use-room.ts';
import type { PresenterSession } from './presenter-session.ts';
import style from './share-section.module.css';

type ShareSectionProps = {
  session: PresenterSession;
  /** What stands between the link and how the sharing goes. */
  children?: ReactNode;
};

/** How others come by code or link. */
export function ShareSection({ session, children }: ShareSectionProps) {
  const presentation = useStorePart(session.store, ({ presentation }) => presentation);
  const link = useStorePart(session.store, ({ link }) => link);
  const shareFailure = useStorePart(session.store, ({ shareFailure }) => shareFailure);
  // Independent of the three cases below, of which exactly one applies: a lost room adds its
  // notice underneath whichever is shown.
  const { isLost } = useRoom(session);
  return (
    <section className={style.share} aria-label={translate('Share')}>
      {presentation?.liveAvailable && <CodeAndLink code={presentation.code} link={link} />}
      {children}
      {presentation && !presentation.liveAvailable && (
        <p className={text.muted}>{translate("Live sharing isn't set up on this server.")}</p>
      )}
      {!presentation && (
        <Notice kind="error">{shareFailure ?? translate('Live sharing is not running.')}</Notice>
      )}
      {isLost && <Notice kind="error">{roomIsBusy()}</Notice>}
    </section>
  );
}

function CodeAndLink({ code, link }: { code: string; link: string | null }) {
  const toast = useToast();
  const origin = joinOrigin(link);
  // Where the page has no clipboard access, `navigator.clipboard` can be undefined or `writeText`
  // can reject. Both end in the catch, because the property is read and the promise awaited inside
  // the try. The link stays on the page as text, so copying by hand remains possible.
  const copy = async (address: string) => {
    try {
      await navigator.clipboard.writeText(address);
      toast(translate('Link copied'));
    } catch {
      toast(translate('The link could not be copied. Select it and copy it by hand.'), 'error');
    }
  };
  // The code is there twice: grouped for the eye and hidden from screen readers, then visually
  // hidden with spaces between its characters, so that "ABC" is read as "A B C" and not as a word.
  return (
    <>
      <div className={style.code}>
        <h3 aria-hidden="true">{translate('Join code')}</h3>
        <p aria-hidden="true" dir="ltr">
          {formatJoinCode(code)}
        </p>
        <p className={text.hidden}>{translate('Join code {code}', { code: code.split('').join(' ') })}</p>
        {origin && <p className={text.muted}>{translate('At {address}', { address: `${origin}/join` })}</p>}
      </div>
      {link ? (
        <div className={style.link}>
          <span className={text.clip} dir="ltr" title={link}>
            {link}
          </span>
          <IconButton label={translate('Copy link')} icon={<Copy />} onClick={() => void copy(link)} />
        </div>
      ) : (
        <p className={text.muted}>
          {translate('The link was not kept on this device. People can still join with the code.')}
        </p>
      )}
    </>
  );
}

/** Apps have addresses of their own, at which nobody else finds anything. */
function joinOrigin(link: string | null): string | null {
  // `URL.parse` answers null for text that is no address, where `new URL` would throw, so a
  // malformed link is treated like a missing one.
  const known = link === null ? null : URL.parse(link);
  if (known) return known.origin;
  // `location.protocol` includes the colon, hence the one in the pattern. With null the line
  // naming the address is left out.
  return !nativeHost && /^https?:$/.test(location.protocol) ? location.origin : null;
}
