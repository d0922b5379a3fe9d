import { Image } from 'lucide-react';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { EMAIL_TEXT_SIZE_PX, type EmailTextSize } from '#shared/vocabulary/signatures.ts';
import { useContactButtons } from '#web/foundation/contact/choices.ts';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { type BuiltMail, buildMail } from '../mail-view/build-mail.ts';
import style from '../mail-view/frame.module.css';
import type { MailFile } from '../mail-view/pictures.ts';
import { showMail } from '../mail-view/show-mail.ts';

type MailHtmlViewProps = {
  html: string;
  /** Those that came with the e-mail. */
  files: readonly MailFile[];
  size?: EmailTextSize;
  /** Shows everything, in its own size. */
  print?: boolean;
  /** Earlier messages are shown from the beginning. */
  unfolded?: boolean;
  /** Called once the pictures that came with the e-mail are there, or will not come. */
  onShown?: () => void;
};

/** An e-mail's HTML as its sender made it, apart from the app's own page. */
export function MailHtmlView({
  html,
  files,
  size = 'medium',
  print = false,
  unfolded = false,
  onShown,
}: MailHtmlViewProps) {
  const frame = useRef<HTMLDivElement>(null);
  const host = useRef<HTMLDivElement>(null);
  const contactButtons = useContactButtons() && !print;
  const [showPictures, setShowPictures] = useState(false);
  const [showEarlier, setShowEarlier] = useState(unfolded);
  const [mail, setMail] = useState<BuiltMail | null>(null);
  // The ticket is read again every 30 seconds: only what has really changed builds the e-mail anew.
  const shownFiles = useSameValue(
    files.map(({ id, viewable, scan, address }) => ({ id, viewable, scan, address })),
  );

  const lookAtFirst = useEffectEvent((built: BuiltMail) =>
    setLook(built, size, built.canFold && !print && !showEarlier),
  );
  useLayoutEffect(() => {
    if (!host.current) return;
    const choices = { files: shownFiles, showPictures, contactButtons, wholeAtOnce: print };
    const built = buildMail(host.current, { html, ...choices });
    // Before any is measured: for each of the many on a ticket, the browser would else lay out the page once more.
    lookAtFirst(built);
    setMail(built);
  }, [html, shownFiles, showPictures, contactButtons, print]);

  const canFold = mail !== null && mail.canFold && !print;
  const isFolded = canFold && !showEarlier;
  useLayoutEffect(() => {
    if (!mail) return undefined;
    setLook(mail, size, isFolded);
    return print ? undefined : showMail(mail);
  }, [mail, size, isFolded, print]);

  const tellShown = useEffectEvent(() => onShown?.());
  useEffect(() => {
    let isCurrent = true;
    const wait = async () => {
      await Promise.all(mail?.ownPictures ?? []);
      if (mail && isCurrent) tellShown();
    };
    void wait();
    return () => {
      isCurrent = false;
    };
  }, [mail]);

  function onShowPictures() {
    setShowPictures(true);
    // The button that had the focus goes.
    frame.current?.focus({ preventScroll: true });
  }

  return (
    <>
      {mail !== null && mail.hasRemotePictures && !showPictures && (
        <p className={classes(look.small, look.soft, style.notice)}>
          <Image />
          <span>
            {translate(
              'Pictures from the internet are hidden, so the sender cannot tell you opened this email.',
            )}{' '}
            <button type="button" className={look.link} onClick={onShowPictures}>
              {translate('Show pictures')}
            </button>
          </span>
        </p>
      )}
      <div ref={frame} tabIndex={-1} className={style.frame}>
        <div ref={host} />
      </div>
      {canFold && (
        <button
          type="button"
          className={classes(look.small, look.link, style.fold)}
          aria-expanded={showEarlier}
          onClick={() => setShowEarlier(!showEarlier)}
        >
          {showEarlier ? translate('Hide earlier messages') : translate('Show earlier messages')}
        </button>
      )}
    </>
  );
}

function setLook({ root }: BuiltMail, size: EmailTextSize, isFolded: boolean): void {
  root.style.setProperty('--mail-size', `${EMAIL_TEXT_SIZE_PX[size]}px`);
  root.classList.toggle('folded', isFolded);
}

/** The value of before for as long as the new one says the same. */
function useSameValue<Value>(value: Value): Value {
  const [kept, setKept] = useState(value);
  if (JSON.stringify(kept) === JSON.stringify(value)) return kept;
  setKept(value);
  return value;
}
