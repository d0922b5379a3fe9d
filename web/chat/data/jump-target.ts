/** A message to go to. `seq` is known where it was seen: in a quote, among the pins. */
export type JumpTarget = {
  id: string;
  seq?: number;
  /** Of a reply in a thread, which opens there. */
  parentId?: string | null;
};
