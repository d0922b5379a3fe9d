/** What people ask of Siri: a conversation, or a call there. */
import { loadCalls } from '#web/calls/public/calls.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { isAnythingOwnAtStake } from '#web/foundation/device/ask-before-leaving.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { mayLeave } from '../root/may-leave.ts';
import { elsewhere, isId, isWithin, waitingRequest } from './waiting-requests.ts';

/** By then the person has gone on by themselves. */
const WAITS_FOR_MS = 60_000;

type SiriRequest = {
  kind: 'call' | 'open';
  /** Null: of the organization at work here. */
  orgId: string | null;
  conversationId: string;
  video: boolean;
  at: number;
};

function requestIn({
  kind,
  orgId,
  conversationId,
  video,
  at,
}: Partial<Record<keyof SiriRequest, unknown>>): SiriRequest | undefined {
  const isKnown = kind === 'call' || kind === 'open';
  const isWhole = isId(conversationId) && (orgId == null || isId(orgId)) && isWithin(WAITS_FOR_MS, at);
  if (!isKnown || !isWhole) return undefined;
  return { kind, orgId: orgId ?? null, conversationId, video: video === true, at };
}

const waitingSiri = waitingRequest<SiriRequest>('varno.pending-siri', requestIn);

export async function takeSiri(asked: object): Promise<void> {
  const request = requestIn({ ...asked, at: Date.now() });
  if (!request) return;
  if (!(await elsewhere(request.orgId))) await run(request);
  else if (callStore.get().phase === 'idle' && (await mayLeave(isAnythingOwnAtStake))) {
    // The answer may have taken its time.
    waitingSiri.keep({ ...request, at: Date.now() });
    await waitingSiri.follow(run);
  }
}

/** The page was loaded anew, perhaps for it. */
export async function takeWaitingSiri(): Promise<void> {
  const request = await waitingSiri.take();
  if (request) await run(request);
}

async function run({ kind, conversationId, video }: SiriRequest): Promise<void> {
  askNavigate(`/app/chat/${conversationId}`);
  if (kind === 'call') await (await loadCalls()).start(conversationId, { video });
}
