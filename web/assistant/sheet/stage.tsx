import type { SibboStatus } from '#shared/records/sibbo.ts';
import { useMinuteClock } from '#web/foundation/ago.tsx';
import { translate } from '#web/foundation/words.ts';
import { useFigureAct } from '../figure/acts.ts';
import { type FigureLight, lightColour, mascotColours } from '../figure/colours.ts';
import type { Face } from '../figure/face.ts';
import { answerMascotFace, isAfterHours, mascotMood } from '../figure/mood.ts';
import type { Outfit } from '../figure/outfits.ts';
import { SibboFigure } from '../figure/sibbo-figure.tsx';
import { type ChatState, isBusy } from '../talk/chat-session.ts';
import style from './sibbo-sheet.module.css';

type StageProps = {
  state: ChatState;
  userId: string;
  vavado: SibboStatus['vavado'];
  inCall: boolean;
  isDressing: boolean;
  isRecording: boolean;
  isCalm: boolean;
  outfit: Outfit;
  size: number;
};

/** The figure, and in words what it is doing. */
export function Stage({ state, userId, vavado, inCall, isDressing, isRecording, ...figure }: StageProps) {
  const { isCalm, outfit, size } = figure;
  const act = useFigureAct(userId, inCall);
  const now = useMinuteClock();
  const isThinking = isBusy(state);
  const light = lightOf(isRecording, isThinking, inCall);
  const faceOf = (): Face => {
    if (isDressing) return 'happy';
    if (inCall && !isThinking) return 'sleepy';
    if (isThinking) return 'thinking';
    if (state.error) return 'dizzy';
    const latest = state.turns.findLast((turn) => turn.from === 'sibbo');
    if (latest) return answerMascotFace(latest.result.answer);
    return mascotMood({ afterHours: isAfterHours(vavado, new Date(now)), inCall, act });
  };
  const face = faceOf();
  return (
    <>
      <SibboFigure {...{ face, light, outfit, size, act }} still={isCalm || inCall} />
      <p role="status" className={style.light}>
        <i style={{ background: lightColour(light, face) }} />
        {light === 'paused'
          ? translate('Quiet while you are in a call')
          : translate(mascotColours.lights[light].label)}
      </p>
    </>
  );
}

function lightOf(isRecording: boolean, isThinking: boolean, inCall: boolean): FigureLight {
  if (isRecording) return 'listening';
  if (isThinking) return 'thinking';
  return inCall ? 'paused' : 'ready';
}
