/*
 * Draws the page that offers the desktop app. Once mounted, it asks the server for the latest
 * release and detects the visitor's computer, both at once, and stays empty until both have
 * answered. What came back picks one of three bodies: an alert when there is no release, a way
 * into the browser app when the release is marked as not available, or the downloads, with the
 * best match set apart from the rest.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import type { DesktopFile, DesktopRelease } from '#shared/records/desktop-releases.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { buttonLook } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import {
  type Computer,
  desktopFileLabel,
  desktopSystemNames,
  detectComputer,
  isPhone,
  pickDesktopDownload,
} from './choose-download.ts';
import style from './download.module.css';

/** `release` is null when the server did not tell. */
type Known = { release: DesktopRelease | null; computer: Computer };

/** The desktop app, for whoever comes here with whatever computer. */
export function DownloadPage() {
  const [known, setKnown] = useState<Known>();
  useEffect(() => {
    const look = async () => {
      // `loadRelease` answers null instead of rejecting, so a failed request still gets as far as
      // `setKnown` and shows the alert, not an empty page.
      const [release, computer] = await Promise.all([loadRelease(), detectComputer()]);
      setKnown({ release, computer });
    };
    void look();
  }, []);
  if (!known) return null;
  const { release, computer } = known;
  return (
    <AuthCard title={translate('Halvo Varno for your computer')}>
      {release ? <Downloads release={release} computer={computer} /> : <NotLoaded />}
    </AuthCard>
  );
}

async function loadRelease(): Promise<DesktopRelease | null> {
  try {
    // `no-store` goes past the browser's HTTP cache, so an answer kept from an earlier visit
    // cannot name an older release.
    const answer = await fetch('/api/desktop/latest', { cache: 'no-store' });
    // The inner `await` matters: a body that is not valid JSON rejects inside the `try` and
    // becomes null, like a lost connection or an error status. The cast checks nothing at run
    // time.
    return answer.ok ? ((await answer.json()) as DesktopRelease) : null;
  } catch {
    return null;
  }
}

const NotLoaded = () => (
  <p role="alert">{translate('Could not load the downloads. Check your connection and try again.')}</p>
);

function Downloads({ release, computer }: { release: DesktopRelease; computer: Computer }) {
  const { available, version, files } = release;
  if (!available) {
    return (
      <>
        <p>
          {translate(
            'The Halvo Varno app for Mac, Windows and Linux is not available yet. Until it is, Halvo Varno works in your browser.',
          )}
        </p>
        <Link to="/app" className={buttonLook({ size: 'lg', block: true })}>
          {translate('Open Halvo Varno')}
        </Link>
      </>
    );
  }
  const best = pickDesktopDownload(files, computer);
  // Compared by reference: `best` leaves this list only as the very object that stands in `files`.
  // With three files and a match two remain here; without a match all three do, and the heading
  // below asks to choose.
  const others = files.filter((file) => file !== best);
  return (
    <>
      <p>
        {translate(
          'Team chat and your shared inbox in an app of its own, with notifications while the window is closed.',
        )}
        {version && ` ${translate('Version {version}.', { version })}`}
      </p>
      {best && <BestDownload file={best} />}
      {!best && isPhone() && (
        <p>{translate('This app is for computers. On your phone, Halvo Varno has its own app.')}</p>
      )}
      {others.length > 0 && (
        <section className={style.others}>
          <h2>{best ? translate('Other computers') : translate('Choose your computer')}</h2>
          <ul>
            {others.map((file) => (
              <li key={file.url}>
                <a href={file.url} download className={text.link}>
                  {desktopFileLabel(file)}
                </a>
              </li>
            ))}
          </ul>
        </section>
      )}
      <p className={classes(text.muted, style.browser)}>
        {translate('Or')}{' '}
        <Link to="/app" className={text.link}>
          {translate('use Halvo Varno in your browser')}
        </Link>
        .
      </p>
    </>
  );
}

/**
 * The button names only the system; the small line below tells which file it is, with the same
 * label that the list gives to the others.
 */
const BestDownload = ({ file }: { file: DesktopFile }) => (
  <>
    <a href={file.url} download className={buttonLook({ size: 'lg', block: true })}>
      <Download />
      {translate('Download for {system}', { system: desktopSystemNames[file.system] })}
    </a>
    <small className={text.muted}>{desktopFileLabel(file)}</small>
  </>
);
