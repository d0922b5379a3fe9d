/*
 * Offers the video quality, the camera and the microphone of a call as groups of radio buttons.
 * QualityPicker and DevicePicker turn what the call store holds into Choice rows, and Choices
 * draws them. A pick first tells the surrounding sheet through onPick and then hands the choice to
 * the calls store without waiting for it.
 */
import { type KeyboardEvent, type ReactNode, useEffect } from 'react';
import { VIDEO_QUALITIES, type VideoQuality } from '#shared/vocabulary/calls.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { type MediaDevice, useCallStore } from '#web/foundation/call-state.ts';
import controls from '#web/foundation/look/controls.module.css';
import { walkRows } from '#web/foundation/ui/walk-rows.ts';
import { translate } from '#web/foundation/words.ts';
import { calls } from '../store/calls.ts';
import { readChoice } from '../store/choices.ts';
import style from './more-options-sheet.module.css';

/**
 * The Record type makes a quality without words a compile error. The order on screen comes from
 * VIDEO_QUALITIES, not from here, and the words are translated at each render.
 */
const qualityWords: Record<VideoQuality, { label: Word; hint: Word }> = {
  standard: {
    label: wordKey('Standard'),
    hint: wordKey('A clear picture that is easy on the battery'),
  },
  saver: {
    label: wordKey('Battery saver'),
    hint: wordKey('Uses the least battery. A smaller, slower picture'),
  },
  high: {
    label: wordKey('High quality'),
    hint: wordKey('Sharpest picture. Uses more battery and warms the phone'),
  },
};

type Choice = { id: string; label: ReactNode; isChosen: boolean; onPick: () => void };

/** Whoever chooses leaves the sheet, so the arrow keys only lead to a choice, and the space bar makes it. */
function walkChoices(event: KeyboardEvent<HTMLElement>): void {
  // Other keys keep what the browser does with them, among them the space bar, which makes the
  // choice.
  if (!event.key.startsWith('Arrow')) return;
  // In a radio group the browser's own arrow keys select the next button and click it, which would
  // run onPick at the first step.
  event.preventDefault();
  walkRows(event, event.currentTarget.querySelectorAll('input'));
}

/**
 * The legend is also the name of the radio group, so two groups shown together need different
 * legends or they would act as one. The choice hangs on click because a radio button that is
 * already checked fires no change event.
 */
function Choices({ legend, note, choices }: { legend: string; note?: string; choices: readonly Choice[] }) {
  return (
    <fieldset role="radiogroup" className={style.picker} onKeyDown={walkChoices}>
      <legend>{legend}</legend>
      {note && <p>{note}</p>}
      <div className={controls.choices}>
        {choices.map(({ id, label, isChosen, onPick }) => (
          <label key={id} className={controls.choice}>
            {/* Pressed once more, what is chosen closes the sheet too. */}
            <input type="radio" name={legend} checked={isChosen} readOnly onClick={onPick} />
            <span>{label}</span>
          </label>
        ))}
      </div>
    </fieldset>
  );
}

/** `onPick` closes the sheet. */
export function QualityPicker({ onPick }: { onPick: () => void }) {
  // While sharp is set no quality is marked as chosen, whichever one is stored.
  const { quality, sharp } = useCallStore();
  return (
    <Choices
      legend={translate('Video quality')}
      note={translate('A warm phone sends its video smaller by itself until it cools down.')}
      choices={VIDEO_QUALITIES.map((id) => ({
        id,
        isChosen: !sharp && id === quality,
        onPick: () => {
          onPick();
          void calls.setQuality(id);
        },
        label: (
          <>
            {translate(qualityWords[id].label)}
            <small>{translate(qualityWords[id].hint)}</small>
          </>
        ),
      }))}
    />
  );
}

export function DevicePicker({ onPick }: { onPick: () => void }) {
  const { devices } = useCallStore();
  // Asks for the devices once, when the picker appears. The void drops the promise, since an
  // effect may return only a cleanup function.
  useEffect(() => void calls.listDevices(), []);
  // Nothing is drawn until the store has a list. After that, a kind without devices gets no group.
  if (!devices) return null;
  // Browsers may leave a device's label empty, as they do before permission is given; the row then
  // reads just "Camera" or "Microphone".
  const choicesOf = (its: readonly MediaDevice[], kind: 'videoinput' | 'audioinput', nameless: string) => {
    const stored = readChoice(kind === 'videoinput' ? 'camera' : 'mic');
    // What is not there any more gives way to the first one.
    const chosen = its.some(({ id }) => id === stored) ? stored : its[0]?.id;
    return its.map(({ id, label }) => ({
      id,
      label: label || nameless,
      isChosen: id === chosen,
      onPick: () => {
        onPick();
        void calls.pickDevice(kind, id);
      },
    }));
  };
  const { cameras, mics } = devices;
  const [camera, microphone] = [translate('Camera'), translate('Microphone')];
  return (
    <>
      {cameras.length > 0 && <Choices legend={camera} choices={choicesOf(cameras, 'videoinput', camera)} />}
      {mics.length > 0 && <Choices legend={microphone} choices={choicesOf(mics, 'audioinput', microphone)} />}
    </>
  );
}
