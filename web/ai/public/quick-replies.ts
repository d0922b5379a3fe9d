import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { QuickReplyPrefs, QuickReplySet } from '#shared/records/quick-replies.ts';
import { dropCallNoticeItems, setReports } from '../quick-replies/set-reports.ts';
import {
  type AnsweredMessage,
  quickRepliesQuery,
  reportQuickReplies,
  useQuickReplyPrefs,
} from './queries.ts';

export type QuickReplies = {
  /** What to show above an empty box. */
  set: QuickReplySet | null;
  /** There probably is something, and it will soon be there. */
  isComing: boolean;
  /** The person is asked whether they want their usual replies suggested. */
  offer: boolean;
  /** A text that they may want to keep. */
  save: QuickReplySet['save'];
  answeredSave: (ref: string) => void;
  /** A text was put into the box. */
  took: (slot: number) => void;
  /** A reaction or a GIF went out. */
  used: (slot: number) => void;
  /** What was in the box has gone. */
  sent: (text: string) => void;
  dismiss: () => void;
};

/** `of`: what the answer was made from, `to`: the message that it answers. */
type Kept = { of: QuickReplySet; to: string; set: QuickReplySet };

/**
 * What there was for the message before, here or in another conversation. The next one probably has the same, and until that
 * is known its place is kept: or else all messages would go down and up again with each that comes.
 */
let last: { place: string; prefs: QuickReplyPrefs; set: QuickReplySet } | null = null;

/** Suggested answers to a message, and to nothing while there is none. The first ones stay until the next message. */
export function useQuickReplies(answered: AnsweredMessage | null): QuickReplies {
  const { data: prefs } = useQuickReplyPrefs();
  const isOn = answered !== null && prefs?.available === true && prefs.strip;
  const { data, isPending } = useQuery({ ...quickRepliesQuery(answered), enabled: isOn });
  const place = answered?.place;
  useEffect(() => {
    if (data && prefs && place) last = { place, prefs, set: data };
  }, [data, prefs, place]);
  const to = answered && isOn ? JSON.stringify(answered) : null;
  const [kept, setKept] = useState<Kept | null>(null);
  const [over, setOver] = useState<string | null>(null);
  const [answeredSave, setAnsweredSave] = useState<string | null>(null);
  const [reports] = useState(() =>
    setReports((id, outcome) => void reportQuickReplies(id, outcome).catch(() => {})),
  );
  if (to !== null && data && kept?.of !== data && (kept?.to !== to || kept.set.id === null)) {
    setKept({ of: data, to, set: dropCallNoticeItems(data) });
  }
  const current = kept !== null && kept.to === to ? kept.set : null;
  useEffect(() => reports.follow(current), [reports, current]);
  useEffect(() => () => reports.follow(null), [reports]);

  const before =
    isOn && isPending && last !== null && last.place === place && last.prefs === prefs ? last.set : null;

  const end = () => setOver(current?.id ?? null);
  const save = current?.save ?? null;
  return {
    set: current?.id != null && current.id !== over ? current : null,
    isComing: before?.id != null && before.id !== over,
    offer: (current ?? before)?.offer ?? false,
    save: save?.ref === answeredSave ? null : save,
    answeredSave: setAnsweredSave,
    took: reports.took,
    used: (slot) => {
      reports.used(slot);
      end();
    },
    sent: (text) => {
      reports.sent(text);
      end();
    },
    dismiss: () => {
      reports.dismiss();
      end();
    },
  };
}
