/** What the host writes in the summary. It is kept on the device until it is saved, as Escape closes the dialog. */
import { useMutation } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { MeetingSummary, SummaryBody } from '#shared/records/meetings.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { useStore } from '#web/foundation/store.ts';
import { meetingsApi } from '../queries.ts';
import { isSameBody, trimSummaryBody } from './summary-texts.ts';

/** `of`: what the summary said when they began. */
type Kept = { draft: SummaryBody | null; of: string };
const NOT_EDITED: Kept = { draft: null, of: '' };

export function useEditing(
  meetingId: string,
  { status, body, revision }: MeetingSummary,
  onSaved: (summary: MeetingSummary) => void,
) {
  const unsaved = unsentStore(`meeting-summary.${meetingId}`, NOT_EDITED);
  const { draft, of } = useStore(unsaved);
  const isApproved = status === 'approved';
  const isSaved = draft !== null && isApproved && isSameBody(draft, body);
  useEffect(() => {
    if (isSaved) unsaved.set(NOT_EDITED);
  }, [isSaved, unsaved]);

  const saving = useMutation({
    mutationFn: (changed: SummaryBody) =>
      meetingsApi.editSummary(meetingId, { ...trimSummaryBody(changed), revision }),
    onSuccess: (changed, sent) => {
      onSaved(changed);
      // What they wrote since then is not saved yet.
      unsaved.set((kept) =>
        kept.draft && !isSameBody(kept.draft, sent)
          ? { ...kept, of: JSON.stringify(changed.body) }
          : NOT_EDITED,
      );
    },
  });
  return {
    /** Null while nobody edits it. */
    draft: isApproved ? null : draft,
    /** It was approved elsewhere meanwhile, without these words. */
    leftDraft: isApproved && !isSaved ? draft : null,
    /** The summary was changed elsewhere meanwhile. */
    isOutdated: of !== JSON.stringify(body),
    isSaving: saving.isPending,
    error: saving.error,
    begin: () => unsaved.set({ draft: body, of: JSON.stringify(body) }),
    change: (changed: SummaryBody) => unsaved.set((kept) => ({ ...kept, draft: changed })),
    save: () => {
      if (draft) saving.mutate(draft);
    },
    discard: () => {
      unsaved.set(NOT_EDITED);
      saving.reset();
    },
  };
}
