import { createStore, useStore } from '#web/foundation/store.ts';

type TakeFiles = (files: File[]) => void;

const handler = createStore<{ take: TakeFiles } | null>(null);

/** Sets what opens a new e-mail with files attached; null takes it away. */
export const registerEmailFilesHandler = (take: TakeFiles | null): void => handler.set(take && { take });

export const useCanEmailFiles = (): boolean => useStore(handler) !== null;

/** Whether anybody took them. */
export function emailFiles(files: File[]): boolean {
  handler.get()?.take(files);
  return handler.get() !== null;
}
