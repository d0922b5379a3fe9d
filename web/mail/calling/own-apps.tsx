/*
 * Lists the calling or texting apps that the phone reports and hands the chosen one to the parent,
 * which opens it. The search runs on mounting and again when the parent passes a new request
 * object. Until it answers, a line says that it is looking; the box for remembering appears once
 * there is an app to choose.
 */
import { Phone } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ContactKind } from '#web/foundation/contact/calling-apps.ts';
import type { PhoneApp } from '#web/foundation/host/phone-host.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AlwaysBox, type ForGood } from './always-box.tsx';
import style from './call-text-sheet.module.css';

type OwnAppsProps = ForGood & {
  request: { kind: ContactKind };
  onOpen: (app: PhoneApp) => void;
  onBack: () => void;
};

/** The business phone apps beside ours. */
export function OwnApps({ request, onOpen, onBack, ...forGood }: OwnAppsProps) {
  const { words } = forGood;
  // Undefined while the first search runs, and an empty list when it found nothing. The text below
  // depends on that difference.
  const [apps, setApps] = useState<readonly PhoneApp[]>();
  useEffect(() => {
    // A slow answer to an earlier request must not replace the list of a later one, so the cleanup
    // turns it away.
    let isWanted = true;
    const show = (found: readonly PhoneApp[]) => isWanted && setApps(found);
    // A failed search counts as one that found nothing, so the person is not left with the line
    // about looking. A list from an earlier search stays in view until the new answer.
    nativeHost?.texting?.apps(request.kind).then(show, () => show([]));
    return () => {
      isWanted = false;
    };
  }, [request]);
  // An iPhone gets a longer text, which asks the person to name their app.
  const noneFound = nativeHost?.platform === 'ios' ? words.noneFoundOnIphone : words.noneFound;
  return (
    <>
      {apps && apps.length > 0 ? (
        <>
          <ul aria-label={translate(words.list)} className={style.ways}>
            {apps.map((app) => (
              <li key={app.id}>
                <button type="button" className={classes(panel.row, style.way)} onClick={() => onOpen(app)}>
                  <Phone />
                  <span className={panel.text}>
                    <b>{app.name}</b>
                  </span>
                </button>
              </li>
            ))}
          </ul>
          <AlwaysBox {...forGood} />
        </>
      ) : (
        <p role="status">{translate(apps ? noneFound : words.looking)}</p>
      )}
      <Button variant="secondary" block onClick={onBack}>
        {translate('Back')}
      </Button>
    </>
  );
}
