/** Who may speak in the room of a presentation: everybody, or those whom the presenter lets by name. */
import { all, get, insert, run, sql, update } from '#server/core/database.ts';
import { guestIdentityPattern, memberIdentityPattern } from '#shared/vocabulary/presentations.ts';

export type Speaking = {
  /** Everybody may, also those who come later. */
  isOpen: boolean;
  /** The presenter's word on one of them, by their identity. It counts for more. */
  byName: ReadonlyMap<string, boolean>;
};

export function speakingIn(presentationId: string): Speaking {
  const presentation = get<{ openMic: number }>(
    sql`select openMic from presentations where id = ${presentationId}`,
  );
  const words = all<{ identity: string; maySpeak: number }>(
    sql`select identity, maySpeak from presentationSpeakers where presentationId = ${presentationId}`,
  );
  return {
    isOpen: presentation?.openMic === 1,
    byName: new Map(words.map(({ identity, maySpeak }) => [identity, maySpeak === 1])),
  };
}

/** Part of a write. */
export function keepSpeaking(presentationId: string, { isOpen, byName }: Speaking): void {
  update('presentations', { openMic: isOpen }, sql`id = ${presentationId}`);
  run(sql`delete from presentationSpeakers where presentationId = ${presentationId}`);
  for (const [identity, maySpeak] of byName) {
    insert('presentationSpeakers', { presentationId, identity, maySpeak });
  }
}

/** Only followers have to be let: the presenter and the assistant speak by themselves. */
export function maySpeak({ isOpen, byName }: Speaking, identity: string): boolean {
  const isFollower = guestIdentityPattern.test(identity) || memberIdentityPattern.test(identity);
  return !isFollower || (byName.get(identity) ?? isOpen);
}

export const withWordOn = ({ isOpen, byName }: Speaking, identity: string, isAllowed: boolean): Speaking => ({
  isOpen,
  byName: new Map([...byName, [identity, isAllowed]]),
});

/** Whoever was let by name stays so when the others may not any more; whoever was not may again with the others. */
export const openedTo = ({ byName }: Speaking, isOpen: boolean): Speaking => ({
  isOpen,
  byName: new Map([...byName].filter(([, isAllowed]) => isAllowed)),
});
