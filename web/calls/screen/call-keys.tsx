/*
 * Builds the row of keys for a call, and the sheets that some of them open. Keys are worked out
 * anew from the call state, the device and the person's role on each render, then laid out by
 * `ControlRows`. Which sheet is open lives in the module's `opened` store together with the call's
 * id, and both opening and closing go through `open`. Actions on the call itself go to `calls`,
 * and the new state comes back through the props.
 */
import {
  Aperture,
  Bot,
  Ellipsis,
  LayoutGrid,
  Mic,
  MicOff,
  PhoneOff,
  Presentation,
  ScanText,
  ScreenShare,
  ScreenShareOff,
  UserRoundPlus,
  Video,
  VideoOff,
  Volume2,
} from 'lucide-react';
import { useEffect } from 'react';
import type { Call } from '#shared/records/calls.ts';
import type { CallState } from '#web/foundation/call-state.ts';
import { isNativeApp, varnoDesktop } from '#web/foundation/host.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { useMe } from '#web/foundation/me.tsx';
import { doIn } from '#web/foundation/openers.ts';
import { createStore, useStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { callSibboTarget } from '#web/meetings/public/listening.ts';
import { AddSibboSheet, SibboNotesSheet } from '#web/meetings/public/listening-sheets.tsx';
import { SibboNotesPill } from '#web/meetings/public/notes-pill.tsx';
import { CallFilePicker } from '../presenting/call-file-picker.tsx';
import { AddPeopleSheet } from '../sheets/add-people-sheet.tsx';
import { DevicePicker, QualityPicker } from '../sheets/call-pickers.tsx';
import { type MoreOption, MoreOptionsSheet } from '../sheets/more-options-sheet.tsx';
import { PresentChooser } from '../sheets/present-chooser.tsx';
import { ScreenPicker } from '../sheets/screen-picker.tsx';
import { calls } from '../store/calls.ts';
import { CallKey, type CallKeyProps } from './call-key.tsx';
import style from './call-keys.module.css';
import type { CallLayout } from './layout.ts';
import type { CallSibbo } from './use-call-sibbo.ts';

const MOST_IN_ROW = 4;

/** The same key, also when it is called something else: the focus stays on it. */
type RowKey = CallKeyProps & { id: string };

/** Up to four keys stand in one row, more of them in two. */
export function ControlRows({ keys }: { keys: readonly RowKey[] }) {
  // Seven keys give Math.ceil(7 / 2) = 4 columns, so rows of four and three; three keys give 3
  // columns and a single row. Both rows use the same column count, which keeps their keys aligned.
  const columns = keys.length <= MOST_IN_ROW ? keys.length : Math.ceil(keys.length / 2);
  // With four keys or fewer the second slice is empty, and it is dropped so that no empty group
  // gets announced.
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
      {row.map(({ id, ...key }) => (
        <CallKey key={id} {...key} />
      ))}
    </div>
  ));
}

/**
 * One value at a time: opening a sheet replaces the one before it, as when the chooser for
 * presenting goes on to the file picker.
 */
type Sheet = 'present' | 'file' | 'screen' | 'people' | 'more' | 'add sibbo' | 'notes';

/** These only ask something of this device. All others show what belongs to the call's organization. */
const OF_DEVICE: readonly (Sheet | null)[] = [null, 'screen', 'more'];

/** Not the component's own: with another organization the whole page around the call begins anew. */
const opened = createStore<{ callId: string; sheet: Sheet } | null>(null);

type CallKeysProps = {
  call: Call;
  state: CallState;
  layout: CallLayout['mode'];
  sibbo: CallSibbo;
  onSpeakerView: (isOn: boolean) => void;
  /** Whether a sheet is open. */
  onSheet: (isOpen: boolean) => void;
};

/** What one can do in the call, with the sheets that this opens. */
export function CallKeys({ call, state, layout, sibbo: its, onSpeakerView, onSheet }: CallKeysProps) {
  const { micOn, cameraOn, screenOn, output, lockScreen } = state;
  // A known output decides; the plain flag counts only while there is none.
  const isSpeakerOn = output ? output.kind === 'speaker' : state.speakerOn;
  const { me } = useMe();
  // Asks about the organization the call belongs to, which need not be the one on the page. Only
  // when that gives no answer does `varnoGuest` decide; an explicit `false` stands.
  const isGuest = me.organizations.find(({ id }) => id === call.orgId)?.guest ?? me.varnoGuest;
  const isWide = !usePhoneLayout() && !isNativeApp();
  const asked = useStore(opened);
  // A sheet left over from another call carries that call's id and therefore doesn't show up in
  // this one.
  const sheet = asked?.callId === call.id ? asked.sheet : null;
  // Closing is `null`, which is in `OF_DEVICE`, so it takes effect at once. Sheets that aren't in
  // that list are opened through `doIn` with the call's organization.
  const open = (next: Sheet | null) => {
    // `next &&` lets `null` through as it is, which empties the store.
    const show = () => opened.set(next && { callId: call.id, sheet: next });
    if (OF_DEVICE.includes(next)) show();
    else doIn(call.orgId, show);
  };
  const hasSheet = sheet !== null;
  // Also runs when `onSheet` itself changes, so the parent should pass a stable function.
  useEffect(() => onSheet(hasSheet), [hasSheet, onSheet]);
  const close = () => open(null);
  const { sibbo } = its;
  const target = callSibboTarget(call.id);
  // Its notes go with it.
  const notes = isGuest ? null : sibbo;
  // True when the notes sheet is still asked for but its notes have gone, or were never open to
  // this person.
  const isOver = sheet === 'notes' && !notes;
  // Hiding the sheet alone wouldn't do: the store would still name it, the parent would go on
  // hearing that a sheet is open, and it would reappear by itself with the next notes.
  useEffect(() => {
    if (isOver) opened.set(null);
  }, [isOver]);
  // Undefined means "not possible now". The options menu leaves its entry out on that, and the
  // sheet for adding people is given the same value.
  const addSibbo = its.canAdd && !sibbo && !lockScreen ? () => open('add sibbo') : undefined;
  // Stopping needs no question. Starting goes through the app's own picker on the desktop app, and
  // elsewhere straight to `calls`.
  const share = () => {
    if (screenOn) void calls.shareScreen(false);
    else if (varnoDesktop) open('screen');
    else void calls.shareScreen(true);
  };
  const isPresenting = call.presenting?.by === call.identity;
  const hasPhoneScreen = calls.canShareNative();
  // Must come before the keys, because whether there is a "More" key depends on this list. A wide
  // layout has that key even with an empty list, since the device picker is in the same sheet.
  const options = moreOptions(state, layout, { isWide, onSpeakerView, addSibbo });
  // Gives a list of one or none, to be spread into `keys`. The function runs only if the key is
  // wanted.
  const key = (when: boolean, its: () => RowKey): RowKey[] => (when ? [its()] : []);
  // The order here is the order on screen. A member in a wide browser that can share its screen
  // gets mic, camera, people, present, screen, more and end: seven keys, four above and three
  // below, with leaving last.
  const keys: RowKey[] = [
    {
      id: 'mic',
      label: micOn ? translate('Mute') : translate('Unmute'),
      word: micOn ? translate('Mute') : translate('Unmute'),
      pressed: !micOn,
      icon: micOn ? <Mic /> : <MicOff />,
      // Pressed means muted on this key, the reverse of the camera key, where pressed means on.
      onPress: () => void calls.setMic(!micOn),
    },
    ...key(isNativeApp(), () => ({
      id: 'speaker',
      label: isSpeakerOn ? translate('Speaker on') : translate('Speaker off'),
      word: translate('Speaker'),
      pressed: isSpeakerOn,
      icon: <Volume2 />,
      onPress: () => calls.setSpeaker(!isSpeakerOn),
    })),
    {
      id: 'camera',
      label: cameraOn ? translate('Turn camera off') : translate('Turn camera on'),
      word: translate('Camera'),
      pressed: cameraOn,
      icon: cameraOn ? <Video /> : <VideoOff />,
      onPress: () => void calls.setCamera(!cameraOn),
    },
    ...key(!isGuest && !lockScreen, () => ({
      id: 'people',
      label: translate('Add people'),
      word: translate('Add people'),
      icon: <UserRoundPlus />,
      onPress: () => open('people'),
    })),
    ...key(!lockScreen, () => ({
      id: 'present',
      label: isPresenting
        ? translate('Stop presenting')
        : hasPhoneScreen
          ? translate('Present')
          : translate('Present a file'),
      word: isPresenting ? translate('Stop') : translate('Present'),
      pressed: isPresenting,
      icon: <Presentation />,
      // The key keeps its id in both roles, so the focus survives the change. Without a phone
      // screen to share there is nothing to choose between, and the file picker opens directly.
      onPress: () => {
        if (isPresenting) void calls.stopPresenting();
        else open(hasPhoneScreen ? 'present' : 'file');
      },
    })),
    ...key(calls.canShareScreen(), () => ({
      id: 'screen',
      label: screenOn ? translate('Stop sharing') : translate('Share screen'),
      word: screenOn ? translate('Stop sharing') : translate('Share screen'),
      pressed: screenOn,
      icon: screenOn ? <ScreenShareOff /> : <ScreenShare />,
      onPress: share,
    })),
    ...key(options.length > 0 || isWide, () => ({
      id: 'more',
      label: translate('More options'),
      word: translate('More'),
      icon: <Ellipsis />,
      onPress: () => open('more'),
    })),
    {
      id: 'end',
      label: translate('Leave call'),
      word: translate('End'),
      tone: 'end',
      icon: <PhoneOff />,
      onPress: calls.leave,
    },
  ];
  return (
    <>
      {notes && <SibboNotesPill onClick={() => open('notes')} />}
      <ControlRows keys={keys} />
      {sheet === 'notes' && notes && <SibboNotesSheet sibbo={notes} target={target} onClose={close} />}
      {sheet === 'add sibbo' && <AddSibboSheet target={target} onDone={close} />}
      {sheet === 'people' && <AddPeopleSheet call={call} onClose={close} onAddSibbo={addSibbo} />}
      {sheet === 'more' && (
        <MoreOptionsSheet items={options} onClose={close}>
          {cameraOn && <QualityPicker onPick={close} />}
          {isWide && <DevicePicker onPick={close} />}
        </MoreOptionsSheet>
      )}
      {sheet === 'present' && (
        <PresentChooser
          onClose={close}
          onFile={() => open('file')}
          onScreen={() => void calls.shareScreen(true)}
        />
      )}
      {sheet === 'file' && <CallFilePicker call={call} onClose={close} />}
      {sheet === 'screen' && (
        <ScreenPicker
          onClose={close}
          onPick={() => {
            close();
            void calls.shareScreen(true);
          }}
        />
      )}
    </>
  );
}

type MoreOptionsGiven = {
  isWide: boolean;
  onSpeakerView: (isOn: boolean) => void;
  /** Missing while it cannot be added. */
  addSibbo: (() => void) | undefined;
};

/**
 * Collects the entries that make sense at this moment, so the list can be empty: with the camera
 * off, a layout that is neither speaker nor gallery and no `addSibbo`, nothing is left.
 */
function moreOptions(
  { cameraOn, sharp, blur, blurAvailable }: CallState,
  layout: CallLayout['mode'],
  { isWide, onSpeakerView, addSibbo }: MoreOptionsGiven,
): MoreOption[] {
  const isSpeaker = layout === 'speaker';
  const option = (when: boolean, its: () => MoreOption): MoreOption[] => (when ? [its()] : []);
  return [
    ...option(cameraOn, () => ({
      id: 'sharp',
      icon: <ScanText />,
      label: translate('Sharp text'),
      hint: translate('Clearer documents and whiteboards, fewer frames a second'),
      pressed: sharp,
      onPick: () => void calls.setSharp(!sharp),
    })),
    ...option(isWide && cameraOn && blurAvailable, () => ({
      id: 'blur',
      icon: <Aperture />,
      label: translate('Blur background'),
      pressed: blur,
      onPick: () => void calls.setBlur(!blur),
    })),
    ...option(isSpeaker || layout === 'gallery', () => ({
      id: 'view',
      icon: <LayoutGrid />,
      label: isSpeaker
        ? translate('Show everyone the same size')
        : translate('Show the person talking large'),
      // Passes the view wanted next: `true` from the gallery, `false` from the speaker view.
      onPick: () => onSpeakerView(!isSpeaker),
    })),
    ...(addSibbo
      ? [
          {
            id: 'sibbo',
            icon: <Bot />,
            label: translate('Add Sibbo'),
            hint: translate('Takes notes. Everyone is told.'),
            onPick: addSibbo,
          },
        ]
      : []),
  ];
}
