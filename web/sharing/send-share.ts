/** Sends a share to one place after the other. */
import type { Conversation } from '#shared/records/chat.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { type InTurn, runInTurn } from '#web/chat/public/run-in-turn.ts';
import { resolveShareTarget, type ShareTarget } from '#web/chat/public/share-targets.ts';
import { wasRefused } from '#web/foundation/api.ts';
import type { MentionPerson } from '#web/foundation/compose/mentions.ts';
import type { PendingShare } from '#web/foundation/host/shared-into-app.ts';
import { NO_ATTEMPTS, sendOnce } from '#web/foundation/send-once.ts';
import { createStore } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import type { Sending } from './queries.ts';
import type { SentSoFar } from './share-state.ts';

type SharedFile = PendingShare['files'][number];

type Share = {
  organizationId: string;
  text: string;
  files: readonly SharedFile[];
  people: readonly MentionPerson[];
  sending: Sending;
  /**
   * What each place already has, by organization and place. It belongs to the caller and must
   * outlive a call, or a second try would start from nothing.
   */
  sentTo: Map<string, SentSoFar>;
  tell: (progress: string) => void;
  /** It has arrived there. */
  onSent: (conversation: Conversation) => void;
};

/**
 * Takes the places in turn and answers with what runInTurn makes of them. An entry in sentTo stays
 * after a failure and goes after a success.
 */
export function sendShare(places: readonly ShareTarget[], share: Share): Promise<InTurn<ShareTarget>> {
  const total = places.length;
  return runInTurn(places, async (place, index) => {
    const where =
      total > 1
        ? ` ${translate('to {label} ({n} of {total})', { label: place.label, n: index + 1, total })}`
        : '';
    // Notes to oneself have the same key in each organization.
    const key = `${share.organizationId} ${place.key}`;
    const sent = share.sentTo.get(key) ?? { fileIds: [], attempts: createStore(NO_ATTEMPTS) };
    // Stored before anything is sent. sendTo pushes into this same fileIds array, so uploads that
    // finished before a failure are still known at the next try.
    share.sentTo.set(key, sent);
    try {
      share.onSent(await sendTo(place, where, sent, share));
    } catch (error) {
      // Files that the server kept may be gone by now.
      if (wasRefused(error)) share.sentTo.set(key, { ...sent, fileIds: [] });
      // Passed on so that runInTurn learns that this place failed.
      throw error;
    }
    // Whoever chooses the place once more wants it there once more.
    share.sentTo.delete(key);
  });
}

/**
 * Uploads the files still missing, then finds the conversation, then posts the message with all
 * the file ids.
 */
async function sendTo(
  place: ShareTarget,
  where: string,
  { fileIds, attempts }: SentSoFar,
  { text, files, people, sending, tell }: Share,
): Promise<Conversation> {
  for (const [index, file] of files.entries()) {
    // If the second of three files fails, fileIds holds one id, and the next try skips index 0 and
    // goes on with index 1. This counts on the files keeping their order between tries.
    if (index < fileIds.length) continue;
    const [n, total] = [index + 1, files.length];
    tell(
      total === 1
        ? translate('Sending{where}…', { where })
        : translate('Sending {n} of {total}{where}…', { n, total, where }),
    );
    // One after the other, as phones have little memory.
    fileIds.push((await sending.upload(await readShared(file))).id);
  }
  // The files are done, so the progress drops its count.
  tell(translate('Sending{where}…', { where }));
  const conversation = await resolveShareTarget(place, sending.openDirect);
  const message = {
    text,
    mentions: taggedIn(text, people).map(({ membershipId }) => membershipId),
    ...(fileIds.length > 0 && { fileIds }),
  };
  // The attempts are kept with the place, so the same words sent again after a lost answer carry
  // the same key.
  await sendOnce(attempts, message, (once) => sending.post(conversation.id, once));
  return conversation;
}

/** From where the phone has put it. */
async function readShared({ url, name, type }: SharedFile): Promise<File> {
  // A failed read becomes null and meets the same message as a bad status.
  const answer = await fetch(url).catch(() => null);
  if (!answer?.ok) throw new UserError(translate('{name} could not be read. Share it again.', { name }));
  // Name and type come from the share, not from the fetched blob. The upload needs the name.
  return new File([await answer.blob()], name, { type });
}
