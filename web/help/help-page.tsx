/*
 * Lays out the help page of the signed-in app: the chat with the assistant in a panel of measured
 * height, then the tutorials and the link to the tour. One client in app mode serves both the chat
 * and the tutorials card. The address holds which article is open: the chat gets the slug from the
 * route and reports a change, which navigates and so comes back as a new slug.
 */
import { useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import { useGoBack } from '#web/foundation/go-back.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './help-page.module.css';
import { showIntroAgain } from './intro/show-intro.ts';
import { TutorialsCard } from './material/tutorials-card.tsx';
import { helpClient } from './queries.ts';
import { HelpChat } from './talk/help-chat.tsx';
import { useFillHeight } from './use-fill-height.ts';

/** The help assistant, filling the window, with the tutorials and the tour below it. */
export function HelpPage() {
  // Null on the plain help address, where no article is open. Changes replace the history entry,
  // so reading several articles adds no steps to go back through.
  const { slug = null } = useParams();
  const navigate = useNavigate();
  const leave = useGoBack('/app');
  const { user, membership } = useMe().me;
  const isGuest = useIsGuest();
  const { place, height } = useFillHeight();
  // Made once by the initialiser and kept. The tutorials card loads again whenever its client
  // changes, so a new one on each render would repeat that request.
  const [api] = useState(() => helpClient('app'));
  return (
    <div className={style.page}>
      <PageHead
        title={translate('Help')}
        lead={translate('Ask Fenwa, Halvo’s AI assistant, how to do anything in Halvo Varno.')}
      />
      <div ref={place} className={classes(panel.panel, style.chat)} style={{ blockSize: height }}>
        <HelpChat
          mode="app"
          api={api}
          owner={membership?.id ?? user.id}
          person={{ name: user.displayName, email: user.email }}
          appName={nativeHost?.platform ?? (varnoDesktop ? 'desktop' : 'web')}
          slug={slug}
          onArticle={(next) => void navigate(next ? `/app/help/a/${next}` : '/app/help', { replace: true })}
          onLeave={leave}
        />
      </div>
      {!isGuest && (
        <>
          <TutorialsCard api={api} />
          <p>
            <button type="button" className={text.link} onClick={showIntroAgain}>
              {translate('Show the intro again')}
            </button>
          </p>
        </>
      )}
    </div>
  );
}
