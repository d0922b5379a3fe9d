/*
 * Fills the window with one person and sets a small draggable picture above them when one's own
 * camera is on. SoloStage works out from the two tiles who is large, and a tap on the small
 * picture changes the two. If nobody large has a camera to show, Face takes the place of the
 * video, with an avatar and a word on their sound.
 */
import { MicOff } from 'lucide-react';
import { useState } from 'react';
import type { Call } from '#shared/records/calls.ts';
import type { CallState } from '#web/foundation/call-state.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { isWaitingForAnswer } from '../store/waiting-for-answer.ts';
import { callTileColours } from './colours.ts';
import type { CallTileData } from './layout.ts';
import { SelfViewPip } from './self-view-pip.tsx';
import style from './solo-stage.module.css';
import { CallVideo, showsCamera, TalkingBars } from './tiles.tsx';

type SoloStageProps = {
  call: Call;
  state: CallState;
  main: CallTileData | null;
  self: CallTileData | null;
};

/** One other person, or nobody yet: they fill the window, and oneself stands small above them. */
export function SoloStage({ call, state, main, self }: SoloStageProps) {
  // Only a wish; whether it can be met is worked out at each render.
  const [isSelfLarge, setSelfLarge] = useState(false);
  const hasOwnCamera = self !== null && showsCamera(self);
  // If one's own camera goes off, the other person is large again without a reset. The wish
  // remains, so turning the camera back on makes oneself large once more.
  const showsSelf = isSelfLarge && hasOwnCamera && main !== null;
  // With main present but without a camera, and oneself not large, this is null and Face is drawn.
  // The same holds while main is null.
  const large = showsSelf ? self : main && showsCamera(main) ? main : null;
  return (
    <div className={style.stage}>
      {large ? (
        <section aria-label={large === self ? translate('Your camera') : large.name} className={style.camera}>
          <PersonAvatar membershipId={large.identity} name={large.name} size={172} />
          <CallVideo key={large.identity} tile={large} />
        </section>
      ) : (
        <Face call={call} main={main} isRinging={isWaitingForAnswer(state)} />
      )}
      {hasOwnCamera &&
        (showsSelf ? (
          <SelfViewPip
            label={translate('{name}. Tap to show them large again', { name: main.name })}
            tint={callTileColours(main.identity)}
            onTap={() => setSelfLarge(false)}
          >
            {showsCamera(main) ? (
              <CallVideo tile={main} />
            ) : (
              <PersonAvatar membershipId={main.identity} name={main.name} size={64} />
            )}
          </SelfViewPip>
        ) : (
          <SelfViewPip
            label={main ? translate('Your camera. Tap to show it large') : translate('Your camera')}
            onTap={() => main && setSelfLarge(true)}
          >
            <CallVideo tile={self} />
          </SelfViewPip>
        ))}
    </div>
  );
}

/**
 * Without another person, the call's title stands in for the name.
 */
function Face({ call, main, isRinging }: { call: Call; main: CallTileData | null; isRinging: boolean }) {
  const name = main?.name ?? call.title;
  // Somebody whose call still rings is not called muted, and neither is an empty place. In the
  // line below the avatar, talking goes before muted.
  const isMuted = main !== null && !main.micOn && !isRinging;
  const label = [name, main?.speaking && translate('talking'), isMuted && translate('muted')];
  return (
    <section aria-label={withCommas(label)} className={style.face}>
      <span className={classes(style.circle, main?.speaking && style.speaks, isRinging && style.rings)}>
        <PersonAvatar membershipId={main?.identity} seed={call.conversationId} name={name} size={172} />
      </span>
      <p>
        {main?.speaking ? (
          <TalkingBars />
        ) : (
          isMuted && (
            <>
              <MicOff />
              {translate('Muted')}
            </>
          )
        )}
      </p>
    </section>
  );
}
