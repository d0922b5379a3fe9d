import { tellAllAreThere } from '#web/foundation/device/before-sign-out.ts';
import { SoundQuestion } from '#web/meetings/frame.tsx';
import { FramePart } from '../frame/frame-part.tsx';
import { LeaveQuestion } from '../root/leave-question.tsx';
import { UnsentQuestion } from './unsent-question.tsx';

/** Asked, one after the other, of whoever signs out on any page and would lose something. */
export function SignOutQuestions() {
  return (
    <>
      <UnsentQuestion />
      <LeaveQuestion />
      {/* The last one to come. */}
      <FramePart>
        <SoundQuestion onThere={tellAllAreThere} />
      </FramePart>
    </>
  );
}
