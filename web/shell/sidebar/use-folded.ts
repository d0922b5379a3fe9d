import { useState } from 'react';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';

/** A section of conversations that can be folded. */
export type SectionKey = `g:${string}` | 'channels' | 'direct';

type Folded = Partial<Record<SectionKey, boolean>>;

/** Which sections are folded, kept on the device under `storageKey`, and how to fold or unfold one. */
export function useFolded(storageKey: string): [Folded, (section: SectionKey) => void] {
  const [folded, setFolded] = useState(() => keptRecord<Folded>(readFromDevice(storageKey)));
  const toggle = (section: SectionKey) => {
    const next = { ...folded, [section]: !folded[section] };
    setFolded(next);
    keepOnDevice(storageKey, JSON.stringify(next));
  };
  return [folded, toggle];
}
