/*
 * Draws a call over the whole window, in a modal whose dismissal minimizes it unless the lock
 * screen is up. FullCall joins the call record, the shared call store and the person's own
 * choices, a speaker view or a pinned tile, and has useLayout turn them into one of four modes.
 * That layout goes to Stage and to the title, and its mode to the keys at the foot. Meanwhile
 * useHiding tells the shared visibility state when the controls may go, and the answer read back
 * from it decides whether they are drawn quiet.
 */
import {
  AudioLines,
  Eye,
  EyeOff,
  Minimize2,
  RectangleHorizontal,
  RectangleVertical,
  SwitchCamera,
} from 'lucide-react';
import { type CSSProperties, type PointerEvent, useEffect, useId, useRef, useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import { callAnnouncementText } from '#shared/vocabulary/meetings.ts';
import { type CallState, useCallStore } from '#web/foundation/call-state.ts';
import { isNativeApp } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { translate } from '#web/foundation/words.ts';
import { SibboNotice } from '#web/meetings/public/sibbo-notice.tsx';
import { HeldCallPanel } from '../minimized/held-call.tsx';
import { PhoneLocked, UnlockButton } from '../phone/locked-call.tsx';
import { SoundOutputPicker } from '../phone/sound-output-picker.tsx';
import { canTurn, useTurning } from '../phone/turning.ts';
import { CallPresentStage } from '../presenting/present-stage.tsx';
import { calls } from '../store/calls.ts';
import { phoneCalls } from '../store/phone.ts';
import { isWaitingForAnswer } from '../store/waiting-for-answer.ts';
import { CallKeys } from './call-keys.tsx';
import { CallNotes } from './call-notes.tsx';
import { useElapsedTime } from './clocks.ts';
import { callTileColours } from './colours.ts';
import {
  enableAutoHide,
  hideControls,
  pinControls,
  showAtMove,
  showControls,
  useControlsVisible,
} from './controls-visibility.ts';
import style from './full-call.module.css';
import { type CallLayout, type CallTileData, chooseCallLayout, roomTiles, waitingTiles } from './layout.ts';
import { SoloStage } from './solo-stage.tsx';
import { CallTile, waitingWord } from './tiles.tsx';
import type { CallSibbo } from './use-call-sibbo.ts';

type FullCallProps = { call: Call; sibbo: CallSibbo; onMinimize: () => void };

/** The call over the whole window. */
export function FullCall({ call, sibbo, onMinimize }: FullCallProps) {
  const state = useCallStore();
  const titleId = useId();
  // If it is wide, the strip of faces stands beside the stage; otherwise the same strip moves into
  // the foot.
  const isWide = !usePhoneLayout() && !isNativeApp();
  const { lockScreen, output } = state;
  const [speakerView, setSpeakerView] = useState(false);
  // The identity may outlast the person's tile. Once no tile bears it, chooseCallLayout passes
  // over it, and it works again if they come back.
  const [pinned, setPinned] = useState<string | null>(null);
  // CallKeys sets this through onSheet, and useHiding keeps the controls pinned as long as it is
  // true.
  const [hasSheet, setSheet] = useState(false);
  const hideButton = useRef<HTMLButtonElement>(null);

  const inRoom = roomTiles(call, state.people, translate('Someone'));
  const layout = useLayout(call, inRoom, { speakerView, pinned });
  const isPresenting = layout.mode === 'present';
  const hasCamera = state.cameraOn || state.people.some(({ cameraOn }) => cameraOn);
  // A board takes its own gestures, so nothing may lie over it.
  const isBoard = isPresenting && call.presenting?.kind === 'board';
  const isScreen = isPresenting && call.presenting?.kind === 'screen';
  // With the controls would go the word that nobody listens.
  const others = call.people.filter(
    ({ membershipId, state }) => state === 'joined' && membershipId !== call.identity,
  );
  // The length comes first because every() is true for an empty list, and somebody alone in the
  // call would count as on hold.
  const isOnHold = others.length > 0 && others.every(({ held }) => held);
  // Hiding needs something to look at: a presentation that is no board, or, without a
  // presentation, a camera that is on.
  const canHide = !isOnHold && (isPresenting ? !isBoard : hasCamera);
  // The shared state can still say hidden when hiding is no longer allowed, for instance after all
  // the others went on hold. Then canHide brings the controls back.
  const isHidden = !useControlsVisible() && canHide;
  // A board is passed as not presenting, so the controls do not go by themselves over it.
  useHiding({ isPresenting: isPresenting && !isBoard, hasCamera, hasSheet });
  const { isTurned, turn } = useTurning(isPresenting || hasCamera);
  useFullMark();

  /** Whoever was large has the focus again among the others. */
  const [wasLarge, setWasLarge] = useState<string>();
  // Both have to be cleared, since a pin or the speaker view alone is enough to keep somebody
  // large.
  const showSame = () => {
    if (layout.mode === 'speaker') setWasLarge(layout.stage.identity);
    setPinned(null);
    setSpeakerView(false);
  };
  // This is false when there is nobody to draw, and React renders nothing for it. Beside a board,
  // faces show only if at least one camera is on, one's own included.
  const faces = isPresenting && layout.strip.length > 0 && (!isBoard || hasCamera) && (
    <div className={style.strip}>
      {layout.strip.map((tile) => (
        <CallTile key={tile.identity} tile={tile} avatarSize={44} />
      ))}
    </div>
  );
  // In solo mode the colours follow the other person, or the conversation while there is none;
  // otherwise they follow the call.
  const seed = layout.mode === 'solo' ? (layout.main?.identity ?? call.conversationId) : call.id;
  return (
    <Modal
      open
      onDismiss={() => lockScreen || onMinimize()}
      labelledBy={titleId}
      className={classes(style.screen, lockScreen && style.locked)}
    >
      <div
        tabIndex={-1}
        data-theme="ink"
        className={classes(
          style.call,
          isPresenting && style.presenting,
          isPresenting && !isBoard && style.fading,
          isScreen && style.shared,
          isHidden && style.quiet,
        )}
        style={callTileColours(seed)}
        onPointerMove={isPresenting ? followMouse : undefined}
      >
        <h2 id={titleId} className={text.hidden}>
          {translate('Call: {title}', { title: call.title })}
        </h2>
        <header className={style.head}>
          {lockScreen ? (
            <PhoneLocked />
          ) : (
            <IconButton label={translate('Minimize')} icon={<Minimize2 />} onClick={onMinimize} />
          )}
          {canHide && (
            <IconButton
              ref={hideButton}
              label={translate('Hide controls')}
              icon={<EyeOff />}
              onClick={hideControls}
            />
          )}
          <div className={style.title}>
            <CallTitle call={call} layout={layout} count={inRoom.length} state={state} />
          </div>
          {call.live?.audioToken !== undefined && phoneCalls()?.micModes && (
            <IconButton
              label={translate('Voice isolation')}
              title={translate('Voice isolation: less noise around you')}
              icon={<AudioLines />}
              onClick={calls.micModes}
            />
          )}
          {canTurn() && (isPresenting || hasCamera) && (
            <IconButton
              label={isTurned ? translate('Turn upright') : translate('Turn sideways')}
              icon={isTurned ? <RectangleVertical /> : <RectangleHorizontal />}
              aria-pressed={isTurned}
              onClick={turn}
            />
          )}
          {!isWide && state.cameraOn && (
            <IconButton
              label={translate('Flip camera')}
              icon={<SwitchCamera />}
              onClick={() => void calls.flipCamera()}
            />
          )}
        </header>
        {sibbo.sibbo && (
          <SibboNotice
            placed="call"
            state={sibbo.sibbo.state}
            announcement={sibbo.sibbo.announcement || callAnnouncementText}
            note={sibbo.note}
          />
        )}
        <HeldCallPanel />
        <CallNotes call={call} state={state} listener={sibbo.status} />
        <div className={style.room}>
          <Stage {...{ layout, call, state, wasLarge }} onPin={setPinned} onShowSame={showSame} />
          {isWide && faces}
        </div>
        <div className={style.foot}>
          {!isWide && faces}
          {output && <SoundOutputPicker output={output} />}
          <CallKeys
            call={call}
            state={state}
            layout={layout.mode}
            sibbo={sibbo}
            onSpeakerView={(on) => (on ? setSpeakerView(true) : showSame())}
            onSheet={setSheet}
          />
          {lockScreen && <UnlockButton />}
        </div>
        {isHidden && (
          <Button
            variant="secondary"
            icon={<Eye />}
            // Whoever hid them by hand has lost the key that they pressed.
            autoFocus={!isPresenting}
            className={style.show}
            onClick={() => {
              // Showing the controls removes this button, and the focus would go with it. The hide
              // button takes it a frame later, if it is there by then.
              showControls();
              // It is in sight once they are.
              requestAnimationFrame(() => hideButton.current?.focus({ preventScroll: true }));
            }}
          >
            {translate('Show controls')}
          </Button>
        )}
      </div>
    </Modal>
  );
}

/** Some browsers also tell of a move when only the page under the mouse has changed. */
function followMouse({ pointerType, movementX, movementY }: PointerEvent): void {
  // When the controls go, the page changes under a resting mouse. Without the check for real
  // movement, such an event could bring them back as soon as the rest time is over.
  if (pointerType === 'mouse' && (movementX !== 0 || movementY !== 0)) showAtMove();
}

type View = { speakerView: boolean; pinned: string | null };

/**
 * Keeps the one thing that has to be remembered between renders, who spoke last. The choice itself
 * is left to chooseCallLayout, which works from its arguments alone.
 */
function useLayout(call: Call, inRoom: CallTileData[], { speakerView, pinned }: View): CallLayout {
  // One's own voice does not count, so talking oneself does not change who is large.
  const speaking = inRoom.find((tile) => tile.speaking && !tile.isLocal)?.identity ?? null;
  const [lastSpeaker, setLastSpeaker] = useState(speaking);
  // Setting state while rendering makes React render again at once, and the comparison keeps that
  // from looping. Silence gives null and changes nothing: after ann has spoken and stopped,
  // lastSpeaker is still ann, and she stays large in the speaker view.
  if (speaking && speaking !== lastSpeaker) setLastSpeaker(speaking);
  const here = new Set(inRoom.map(({ identity }) => identity));
  const { people, identity, answeredAt, presenting } = call;
  // Whoever presents may have lost their connection, and is awaited like others.
  const isShown = presenting !== null && here.has(presenting.by);
  // While a presentation shows, only people on hold join those in the room; ringing, joining,
  // declined and missed ones are left out of the strip.
  const others = waitingTiles(people, identity, here, answeredAt !== null).filter(
    ({ waiting }) => !isShown || waiting === 'held',
  );
  // The presenter is passed only if they are in the room. Otherwise a waiting tile with the same
  // identity would be found and start the present mode with nobody there.
  return chooseCallLayout([...inRoom, ...others], {
    speakerView,
    lastSpeaker,
    pinned,
    presenter: isShown ? presenting.by : undefined,
  });
}

/** The phone app asks the page whether a call fills it. */
function useFullMark(): void {
  // The class sits on the root element, outside what React renders, so the cleanup has to take it
  // off when the component goes.
  useEffect(() => {
    if (!isNativeApp()) return undefined;
    const { classList } = document.documentElement;
    classList.add('in-call-full');
    return () => classList.remove('in-call-full');
  }, []);
}

type Hiding = { isPresenting: boolean; hasCamera: boolean; hasSheet: boolean };

/** Over what somebody presents the controls go by themselves; over cameras only when the person wishes. */
function useHiding({ isPresenting, hasCamera, hasSheet }: Hiding): void {
  // When either value changes, the cleanup runs first, switches hiding off and so shows the
  // controls; then hiding is set up anew. Controls hidden by hand therefore come back when a
  // presentation starts or ends.
  useEffect(() => {
    // The first argument permits hiding, the second starts the timer. Cameras alone give true and
    // false: the controls can be hidden, but stay until somebody does so.
    enableAutoHide(isPresenting || hasCamera, isPresenting);
    return () => enableAutoHide(false);
  }, [isPresenting, hasCamera]);
  // Pinning stops the countdown, and releasing starts a full one of 4000 ms if the controls fade.
  // The early return matters because pinControls also shows the controls, even when called with
  // false.
  useEffect(() => {
    if (!hasSheet) return undefined;
    pinControls(true);
    return () => pinControls(false);
  }, [hasSheet]);
}

type CallTitleProps = { call: Call; layout: CallLayout; count: number; state: CallState };

function CallTitle({ call, layout, count: n, state }: CallTitleProps) {
  // Counts from the answer once there is one, and until then from the start of the call.
  const elapsed = useElapsedTime(call.answeredAt ?? call.startedAt);
  const status =
    state.phase === 'connecting'
      ? translate('Connecting…')
      : isWaitingForAnswer(state)
        ? translate('Ringing…')
        : elapsed;
  const main = layout.mode === 'solo' ? layout.main : null;
  // In a solo call the word for a person on hold, joining or gone takes the place of the status.
  // Ringing is left out, as the status has its own word for that.
  const isElsewhere = main?.waiting && main.waiting !== 'ringing' ? waitingWord(main.waiting) : null;
  const title = main?.name ?? call.title;
  const people = n === 1 ? translate('1 person') : translate('{n} people', { n });
  return (
    <>
      <p dir="auto" className={text.clip} title={title}>
        {title}
      </p>
      <p>{layout.mode === 'solo' ? (isElsewhere ?? status) : `${status} · ${people}`}</p>
    </>
  );
}

/** As wide as all of them can be with their whole pictures, in the number of columns that suits the window best. */
function tileWidth(count: number): string {
  // Gives the widest tile for each of one to six columns. A row has one gap fewer than tiles, so a
  // gap is added before dividing and taken off after. With 320px, a 10px gap and 3 columns: 330 /
  // 3 - 10 = 100, and 3 * 100 + 2 * 10 = 320.
  const widths = [1, 2, 3, 4, 5, 6].map((columns) => {
    // Five tiles in 3 columns need ceil(5 / 3) = 2 rows, the last of them not full.
    const rows = Math.ceil(count / columns);
    // The height that a row may take, turned into a width by the ratio in --shape.
    const ofRow = `((100cqb + var(--gap)) / ${rows} - var(--gap)) * var(--shape)`;
    // The smaller limit wins, so the tiles overflow neither the width nor the height.
    return `min((100cqi + var(--gap)) / ${columns} - var(--gap), ${ofRow})`;
  });
  // join() without an argument puts commas between the widths, as CSS max() wants them. The
  // browser does the comparing, so a resized window needs no new render.
  return `max(${widths.join()})`;
}

type StageProps = {
  layout: CallLayout;
  call: Call;
  state: CallState;
  wasLarge: string | undefined;
  onPin: (identity: string) => void;
  onShowSame: () => void;
};

function Stage({ layout, call, state, wasLarge, onPin, onShowSame }: StageProps) {
  // Picking a tile pins it, and a pin alone leads to the speaker mode. Only the gallery gives the
  // focus back to whoever was large, because in the speaker mode the large tile takes it.
  const pickOf = ({ identity, isLocal, name }: CallTileData) => ({
    label: isLocal ? translate('Show yourself large') : translate('Show {name} large', { name }),
    takesFocus: layout.mode === 'gallery' && identity === wasLarge,
    onPick: () => onPin(identity),
  });
  switch (layout.mode) {
    case 'present':
      return <CallPresentStage call={call} presenter={layout.presenter} />;
    case 'solo':
      return <SoloStage call={call} state={state} main={layout.main} self={layout.self} />;
    // A tile picked from the gallery or the strip is mounted anew under another parent and would
    // lose the focus, hence takesFocus on the large one. Picking that one again leads back to
    // equal sizes.
    case 'speaker':
      return (
        <div className={style.speaker}>
          <CallTile
            key={layout.stage.identity}
            tile={layout.stage}
            avatarSize={150}
            pick={{
              label: translate('Show everyone the same size'),
              takesFocus: true,
              onPick: onShowSame,
            }}
          />
          <div className={style.strip}>
            {layout.strip.map((tile) => (
              <CallTile key={tile.identity} tile={tile} avatarSize={44} pick={pickOf(tile)} />
            ))}
          </div>
        </div>
      );
    case 'gallery':
    default:
      return (
        <div
          className={style.gallery}
          data-size={layout.size}
          style={{ '--tile-w': tileWidth(layout.tiles.length) } as CSSProperties}
        >
          {layout.tiles.map((tile) => (
            <CallTile
              key={tile.identity}
              tile={tile}
              avatarSize={layout.tiles.length > 4 ? 72 : 92}
              pick={pickOf(tile)}
            />
          ))}
        </div>
      );
  }
}
