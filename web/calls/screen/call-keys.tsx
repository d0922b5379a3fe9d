import { Mic, MicOff, PhoneOff, ScreenShare, ScreenShareOff, Video, VideoOff } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import type { CallState } from '#web/foundation/call-state.ts';
import { varnoDesktop } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { ScreenPicker } from '../sheets/screen-picker.tsx';
import { calls } from '../store/calls.ts';
import style from './call-keys.module.css';
import type { CallLayout } from './layout.ts';

type CallKeyProps = {
  label: string;
  /** Under the key. */
  word: string;
  pressed?: boolean;
  tone?: 'end';
  icon: ReactNode;
  onPress: () => void;
};

export function CallKey({ label, word, pressed, tone, icon, onPress }: CallKeyProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      aria-pressed={pressed}
      className={classes(style.key, tone === 'end' && style.end)}
      onClick={onPress}
    >
      <span>{icon}</span>
      <small aria-hidden="true">{word}</small>
    </button>
  );
}

const MOST_IN_ROW = 4;

/** Up to four keys stand in one row, more of them in two. */
export function ControlRows({ keys }: { keys: readonly CallKeyProps[] }) {
  const columns = keys.length <= MOST_IN_ROW ? keys.length : Math.ceil(keys.length / 2);
  const rows = [keys.slice(0, columns), keys.slice(columns)].filter((row) => row.length > 0);
  const names = [translate('Call controls'), translate('More call controls')];
  return rows.map((row, place) => (
    <div
      // oxlint-disable-next-line react/no-array-index-key -- there are two
      key={place}
      role="group"
      aria-label={names[place]}
      className={style.row}
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
    >
      {row.map((key) => (
        <CallKey key={key.word} {...key} />
      ))}
    </div>
  ));
}

type Sheet = 'screen';

type CallKeysProps = {
  call: Call;
  state: CallState;
  layout: CallLayout['mode'];
  onSpeakerView: (isOn: boolean) => void;
  /** Whether a sheet is open. */
  onSheet: (isOpen: boolean) => void;
};

/** What one can do in the call, with the sheets that this opens. */
export function CallKeys({ state, onSheet }: CallKeysProps) {
  const { micOn, cameraOn, screenOn } = state;
  const [sheet, setSheet] = useState<Sheet | null>(null);
  const open = (next: Sheet | null) => {
    setSheet(next);
    onSheet(next !== null);
  };
  const share = () => {
    if (screenOn) void calls.shareScreen(false);
    else if (varnoDesktop) open('screen');
    else void calls.shareScreen(true);
  };
  const keys: CallKeyProps[] = [
    {
      label: micOn ? translate('Mute') : translate('Unmute'),
      word: micOn ? translate('Mute') : translate('Unmute'),
      pressed: !micOn,
      icon: micOn ? <Mic /> : <MicOff />,
      onPress: () => void calls.setMic(!micOn),
    },
    {
      label: cameraOn ? translate('Turn camera off') : translate('Turn camera on'),
      word: translate('Camera'),
      pressed: cameraOn,
      icon: cameraOn ? <Video /> : <VideoOff />,
      onPress: () => void calls.setCamera(!cameraOn),
    },
    ...(calls.canShareScreen()
      ? [
          {
            label: screenOn ? translate('Stop sharing') : translate('Share screen'),
            word: screenOn ? translate('Stop sharing') : translate('Share screen'),
            pressed: screenOn,
            icon: screenOn ? <ScreenShareOff /> : <ScreenShare />,
            onPress: share,
          },
        ]
      : []),
    {
      label: translate('Leave call'),
      word: translate('End'),
      tone: 'end',
      icon: <PhoneOff />,
      onPress: calls.leave,
    },
  ];
  return (
    <>
      <ControlRows keys={keys} />
      {sheet === 'screen' && (
        <ScreenPicker
          onClose={() => open(null)}
          onPick={() => {
            open(null);
            void calls.shareScreen(true);
          }}
        />
      )}
    </>
  );
}
