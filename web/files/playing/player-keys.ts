/**
 * Turns a key press into what the player should do, looked up by the lower-cased key, so Shift and
 * Caps Lock make no difference.
 */
export type PlayerAction = { do: 'toggle' | 'mute' | 'fullScreen' } | { do: 'skip'; seconds: number };

const ACTIONS: Record<string, PlayerAction> = {
  ' ': { do: 'toggle' },
  k: { do: 'toggle' },
  arrowleft: { do: 'skip', seconds: -5 },
  arrowright: { do: 'skip', seconds: 5 },
  j: { do: 'skip', seconds: -10 },
  l: { do: 'skip', seconds: 10 },
  m: { do: 'mute' },
  f: { do: 'fullScreen' },
};

type Key = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>;

/**
 * Combinations such as Ctrl+F stay with the browser; they and unknown keys give undefined.
 */
export function videoPlayerKey({ key, ctrlKey, metaKey, altKey }: Key): PlayerAction | undefined {
  return ctrlKey || metaKey || altKey ? undefined : ACTIONS[key.toLowerCase()];
}
