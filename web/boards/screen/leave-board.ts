import { useGoBack } from '#web/foundation/go-back.ts';

/** Back to where one came from, or to the boards. */
export const useLeaveBoard = (): (() => void) => useGoBack('/app/lumra');
