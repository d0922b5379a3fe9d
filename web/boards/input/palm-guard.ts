/** Tells hands that rest on the screen from fingers that mean something. Times are those of `performance.now()`. */

const PALM_SIZE = 90;
const AFTER_PEN_MS = 600;
const AFTER_CONTACT_MS = 1500;
const AFTER_PALM_MS = 700;

export type PalmGuard = ReturnType<typeof createPalmGuard>;

export function createPalmGuard() {
  let penIsDown = false;
  let lastPenAt = Number.NEGATIVE_INFINITY;
  let lastContactAt = Number.NEGATIVE_INFINITY;
  let lastPalmAt = Number.NEGATIVE_INFINITY;
  const palms = new Set<number>();

  const markPalm = (ids: Iterable<number>, at: number) => {
    for (const id of ids) palms.add(id);
    lastPalmAt = at;
  };
  const touchPen = (isDown: boolean) => (at: number) => {
    penIsDown = isDown;
    lastPenAt = at;
    lastContactAt = at;
  };

  return {
    /** It hovers or moves. */
    penSeen: (at: number) => {
      lastPenAt = at;
    },
    penDown: touchPen(true),
    penUp: touchPen(false),

    /** Answers whether the touch is a palm. `isPenKnown`: somebody has used a pen on this device. */
    touchDown: (id: number, width: number, height: number, at: number, isPenKnown: boolean): boolean => {
      const isSoonAfterPen = at - lastPenAt < AFTER_PEN_MS || at - lastContactAt < AFTER_CONTACT_MS;
      const isPalm = Math.max(width, height) >= PALM_SIZE || penIsDown || (isPenKnown && isSoonAfterPen);
      if (isPalm) markPalm([id], at);
      return isPalm;
    },
    markPalm,
    isPalm: (id: number) => palms.has(id),
    touchUp: (id: number) => void palms.delete(id),
    fingersGone: () => palms.clear(),

    /** A hand that rests on a button does not press it. */
    blocksTouchClick: (at: number): boolean =>
      penIsDown || at - lastContactAt < AFTER_PEN_MS || at - lastPalmAt < AFTER_PALM_MS,

    reset: () => {
      penIsDown = false;
      lastPenAt = lastContactAt = lastPalmAt = Number.NEGATIVE_INFINITY;
      palms.clear();
    },
  };
}

export const palmGuard = createPalmGuard();
