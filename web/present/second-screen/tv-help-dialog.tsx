/*
 * Explains how to make a TV an extended screen and offers the ways on from there. The kind of
 * computer is guessed at first and can be changed with the tabs; it picks the steps, and a last
 * step about the slide window is added for both kinds. The dialog opens and checks nothing itself:
 * its buttons call the handlers it is given, and the caller decides whether it stays.
 */
import { useId, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate } from '#web/foundation/words.ts';
import { knowsScreens } from './slide-window.ts';
import style from './tv-help-dialog.module.css';

type ComputerKind = 'mac' | 'windows';

/**
 * `userAgentData` is optional because not every browser has it; Firefox and Safari do not.
 */
type PlatformNavigator = Pick<Navigator, 'userAgent'> & { userAgentData?: { platform?: string } };

/**
 * Looks for `win` in the platform, whatever the case, and in the user agent when there is no
 * platform. A platform of `Windows`, or a user agent with `Windows NT 10.0`, gives `windows`.
 * Whatever does not match gets `mac`, Linux included, so the answer is only a first choice for the
 * tabs.
 */
export function guessComputerKind(browser: PlatformNavigator = navigator): ComputerKind {
  const { userAgentData, userAgent } = browser;
  return /win/i.test(userAgentData?.platform || userAgent) ? 'windows' : 'mac';
}

/**
 * Translated on each call, so the steps follow the language of the moment. The sentences of one
 * kind must differ from each other, since the list uses them as keys.
 */
const stepsOf = (kind: ComputerKind): string[] =>
  kind === 'mac'
    ? [
        translate('Connect the TV with a cable (HDMI or USB-C), or choose it in AirPlay.'),
        translate(
          'With a cable: open Apple menu → System Settings → Displays, choose the TV, and set Use as to Extended display.',
        ),
        translate(
          'With AirPlay: open Control Centre → Screen Mirroring, choose the TV, then choose Use As Separate Display.',
        ),
      ]
    : [
        translate('Connect the TV with an HDMI cable, or press Windows key + K to choose a wireless TV.'),
        translate('Press Windows key + P and choose Extend.'),
        translate(
          'Or open Settings → System → Display, and under Multiple displays choose Extend these displays.',
        ),
      ];

type TvHelpDialogProps = {
  /** The computer shows one screen only. */
  mirrored: boolean;
  /** Opens the window here, from where it can be dragged. */
  onOpen: () => void;
  /**
   * Looks for the screens again. Its button is there only where the browser can tell which screens
   * there are.
   */
  onCheck: () => void;
  /**
   * Called by Cancel and also when the modal is dismissed in its own way.
   */
  onClose: () => void;
};

/** How a TV becomes a screen of its own. */
export function TvHelpDialog({ mirrored, onOpen, onCheck, onClose }: TvHelpDialogProps) {
  const titleId = useId();
  // The function itself is passed, so React calls it without arguments for the first state and it
  // reads `navigator`. Later renders keep the tab that was chosen.
  const [kind, setKind] = useState(guessComputerKind);
  return (
    <Modal open lightly onDismiss={onClose} labelledBy={titleId} className={style.help}>
      <h2 id={titleId}>{translate('Show the slides on the TV')}</h2>
      <TvPicture />
      <p>
        {translate(
          'Set the TV as a second screen, extended and not mirrored. The room then sees only the slides, and you keep your notes and tools here.',
        )}
      </p>
      {mirrored && (
        <p className={style.mirrored}>
          {translate('This computer shows one screen right now: the TV is mirrored or not connected yet.')}
        </p>
      )}
      <Tabs
        label={translate('Your computer')}
        tabs={[
          { value: 'mac', label: translate('Mac') },
          { value: 'windows', label: inEnglish('Windows') },
        ]}
        value={kind}
        onChange={setKind}
      />
      <div id={`panel-${kind}`} role="tabpanel" aria-labelledby={`tab-${kind}`}>
        <ol>
          {[
            ...stepsOf(kind),
            translate(
              'Press Open the slide window. Drag the new window onto the TV, then click it to go full screen.',
            ),
          ].map((step) => (
            <li key={step}>{step}</li>
          ))}
        </ol>
      </div>
      <footer>
        <Button autoFocus onClick={onOpen}>
          {translate('Open the slide window')}
        </Button>
        {knowsScreens() && (
          <Button variant="secondary" onClick={onCheck}>
            {translate('Check the screens again')}
          </Button>
        )}
        <Button variant="secondary" onClick={onClose}>
          {translate('Cancel')}
        </Button>
      </footer>
    </Modal>
  );
}

/** A TV with the slide on it, beside the computer that keeps the notes. */
const TvPicture = () => (
  <svg viewBox="0 0 220 96" aria-hidden="true" className={style.picture}>
    <rect x="4" y="4" width="124" height="74" rx="6" />
    <path d="M46 90h40M66 78v12" />
    <rect x="18" y="17" width="96" height="48" rx="3" className={style.slide} />
    <rect x="152" y="38" width="60" height="40" rx="5" />
    <path d="M144 86h76" />
    <rect x="159" y="45" width="26" height="16" rx="2" className={style.slide} />
    <path d="M190 48h14M190 54h14M190 60h9M160 69h44" className={style.notes} />
  </svg>
);
