/** What the host corrects in the summary with a press or two: each is saved at once, and a note tells so. */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { MeetingSummary, NumberCheck } from '#shared/records/meetings.ts';
import { addVoiceWord } from '#web/foundation/dictation/queries.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingsApi } from '../queries.ts';
import type { NameFix } from './name-fixes.ts';
import { applyNameFixes, applyNumberFix, trimSummaryBody } from './summary-texts.ts';

/** `place`: next to what was corrected. */
export type Note = { text: string; place: 'top' | 'bottom' } | null;
/**
 * The note's place travels with the fix, so that onSuccess knows where to put the outcome.
 */
type PlacedFix = NameFix & Pick<NonNullable<Note>, 'place'>;
type Naming = { label: string; person: { membershipId: string; name: string } };

/**
 * Bundles three corrections: names, numbers and speakers. Each clears the old note, sends its
 * change, hands the saved summary to onSaved and leaves a new note. A failure leaves no note and
 * shows up in `error` instead.
 */
export function useCorrections(
  meetingId: string,
  summary: MeetingSummary,
  onSaved: (summary: MeetingSummary) => void,
) {
  const [note, setNote] = useState<Note>(null);
  const namesFix = useMutation({
    mutationFn: (fix: PlacedFix) => fixNames(meetingId, summary, fix),
    onSuccess: ({ changed, outcome }, { place }) => {
      // Null when the summary was no longer a draft: there is nothing new to hand on, but the note
      // is still due.
      if (changed) onSaved(changed);
      setNote({ text: outcome, place });
    },
  });
  const numberFix = useMutation({
    mutationFn: (check: NumberCheck) => {
      // Body and revision come from the same summary, so the revision sent is the one the fix was
      // applied to.
      const { body, revision } = summary;
      return meetingsApi.editSummary(meetingId, {
        ...trimSummaryBody(applyNumberFix(check, body)),
        revision,
      });
    },
    onSuccess: (changed) => {
      onSaved(changed);
      setNote({ text: translate('Changed in the summary.'), place: 'bottom' });
    },
  });
  const naming = useMutation({
    mutationFn: ({ label, person }: Naming) =>
      meetingsApi.nameSpeaker(meetingId, { label, membershipId: person.membershipId }),
    // The answer holds the summary, while the names for the note come from what was sent.
    onSuccess: (changed, { label, person }) => {
      onSaved(changed);
      const named = translate('{label} is now {name} in the summary.', { label, name: person.name });
      setNote({ text: named, place: 'top' });
    },
  });
  // Most of them send the whole summary, so one waits for the other.
  const isChanging = namesFix.isPending || numberFix.isPending || naming.isPending;
  const clearNote = () => setNote(null);
  return {
    note,
    clearNote,
    isChanging,
    error: namesFix.error ?? numberFix.error ?? naming.error,
    changeClient: (fix: NameFix) => {
      clearNote();
      namesFix.mutate({ ...fix, place: 'top' });
    },
    /** Answers whether it was corrected. */
    fixName: (fix: NameFix): Promise<boolean> => {
      clearNote();
      // mutateAsync rejects on failure. Both ends become a boolean here, so the caller needs no
      // catch, and the message still reaches `error`.
      return namesFix.mutateAsync({ ...fix, place: 'bottom' }).then(
        () => true,
        () => false,
      );
    },
    fixNumber: (check: NumberCheck) => {
      clearNote();
      numberFix.mutate(check);
    },
    nameSpeaker: (label: string, person: Naming['person']) => {
      clearNote();
      naming.mutate({ label, person });
    },
  };
}

/** An approved summary stays as it is; then Sibbo only learns the spelling. */
async function fixNames(meetingId: string, summary: MeetingSummary, { pairs, clients, memory }: NameFix) {
  // Any status other than 'draft' counts as approved here and leaves the summary untouched.
  const isDraft = summary.status === 'draft';
  // Stands before the try on purpose of order: if this save fails, the whole fix fails and no
  // spelling is learned.
  const changed = isDraft
    ? await meetingsApi.editSummary(meetingId, {
        ...trimSummaryBody(applyNameFixes(summary.body, pairs)),
        clients,
        revision: summary.revision,
      })
    : null;
  if (!memory) return { changed, outcome: translate('Changed in the summary.') };
  try {
    await addVoiceWord({ text: memory.right, soundsLike: memory.heard, scope: 'mine' });
    const outcome = isDraft
      ? translate('Changed in the summary. Sibbo will write “{heard}” as “{right}” from now on.', memory)
      : translate(
          'The approved summary stays as it is. Sibbo will write “{heard}” as “{right}” from now on.',
          memory,
        );
    return { changed, outcome };
  } catch (error) {
    // Told as an outcome, not thrown. The summary may already be saved by now, and throwing would
    // keep `changed` from reaching onSaved.
    const why = errorText(error);
    const outcome = isDraft
      ? translate('Changed in the summary, but not saved to Sibbo’s memory: {why}', { why })
      : translate('Not saved to Sibbo’s memory: {why}', { why });
    return { changed, outcome };
  }
}
