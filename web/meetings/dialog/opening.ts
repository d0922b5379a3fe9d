/** How the recorder opens without a press: by a link, or because a meeting was left open on this device. */
import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useSearchParams } from 'react-router';
import { isOpen } from '../list/meeting-rows.ts';
import { openMeetingById } from '../public/open-meeting.ts';
import { meetingsListQuery } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import { keepSendingWaitingSound } from '../recorder/waiting-sound.ts';
import { useRecorderState } from '../state.ts';

const ASKED = 'sibbo-meeting';

/** Notifications lead to `/app?sibbo-meeting=…`. */
export function useAskedMeeting(): void {
  const [search, setSearch] = useSearchParams();
  const asked = search.get(ASKED) ?? '';
  useEffect(() => {
    if (!/^[\da-f-]{36}$/i.test(asked)) return;
    setSearch(
      (old) => {
        const rest = new URLSearchParams(old);
        rest.delete(ASKED);
        return rest;
      },
      { replace: true },
    );
    void openMeetingById(asked.toLowerCase());
  }, [asked, setSearch]);
}

/** The page was loaded anew, or the browser was gone, while it recorded. */
export function useLeftMeeting(): void {
  const { phase } = useRecorderState();
  const { data: rows = [] } = useQuery(meetingsListQuery);
  const left = rows.find(isOpen);
  const isFree = phase === 'closed';
  useEffect(() => {
    if (!left || !isFree) return undefined;
    const ending = new AbortController();
    recorderController.takeUp(left, ending.signal).catch(() => {});
    return () => ending.abort();
  }, [left, isFree]);
}

export const useWaitingSound = (): void => useEffect(keepSendingWaitingSound, []);
