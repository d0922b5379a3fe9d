import { useAgoText } from '#web/foundation/ago.tsx';
import { expiresInText } from '#web/foundation/format.ts';
import { rightNow } from '#web/foundation/server-clock.ts';

const timeLeft = (expiresAt: string): string => expiresInText(expiresAt || rightNow().toISOString());

/** How long a link still works: "20 min". */
export const useTimeLeft = (expiresAt: string | null): string => useAgoText(expiresAt ?? '', timeLeft);

/** How much of its file has arrived. */
export const percent = (received: number, size: number): number =>
  size > 0 ? Math.min(100, Math.floor((received / size) * 100)) : 0;
