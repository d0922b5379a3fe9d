/*
 * Turns what goes on in the sheet into a look for the figure and a line of status text. The light
 * tells the activity and the face the mood, and each is chosen from the same flags by its own
 * order of precedence. The face also feeds into the colour of the light beside the text.
 */
import type { SibboAnswer, SibboStatus } from '#shared/records/sibbo.ts';
import { useMinuteClock } from '#web/foundation/ago.tsx';
import { translate } from '#web/foundation/words.ts';
import { useFigureAct } from '../figure/acts.ts';
import { type FigureLight, lightColour, mascotColours } from '../figure/colours.ts';
import type { Face } from '../figure/face.ts';
import { answerMascotFace, isAfterHours, mascotMood } from '../figure/mood.ts';
import type { Outfit } from '../figure/outfits.ts';
import { SibboFigure } from '../figure/sibbo-figure.tsx';
import style from './sibbo-sheet.module.css';

export type StageState = {
  vavado: SibboStatus['vavado'];
  inCall: boolean;
  /** The person talks instead of typing. */
  isRecording: boolean;
  isThinking: boolean;
  /** The last question got no answer. */
  hasFailed: boolean;
  /**
   * Undefined before the first answer, and also while a task screen is open.
   */
  latest: SibboAnswer['answer'] | undefined;
};

type StageProps = StageState & {
  userId: string;
  isDressing: boolean;
  isCalm: boolean;
  outfit: Outfit;
  size: number;
};

/** The figure, and in words what it is doing. */
export function Stage({ userId, vavado, inCall, isDressing, isRecording, isThinking, ...rest }: StageProps) {
  const { hasFailed, latest, isCalm, outfit, size } = rest;
  const act = useFigureAct(userId, inCall);
  const now = useMinuteClock();
  const light = lightOf(isRecording, isThinking, inCall);
  // The first match wins. After a failed question the face is dizzy even if an earlier answer
  // exists, but asking again shows the thinking face at once. The mood from the hour and the act
  // is the last resort.
  const faceOf = (): Face => {
    if (isDressing) return 'happy';
    if (inCall && !isThinking) return 'sleepy';
    if (isThinking) return 'thinking';
    if (hasFailed) return 'dizzy';
    if (latest) return answerMascotFace(latest);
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

/**
 * Recording wins over thinking, and both win over a call. With a question under way in a call the
 * light is 'thinking', and it falls to 'paused' once the answer is there.
 */
function lightOf(isRecording: boolean, isThinking: boolean, inCall: boolean): FigureLight {
  if (isRecording) return 'listening';
  if (isThinking) return 'thinking';
  return inCall ? 'paused' : 'ready';
}
