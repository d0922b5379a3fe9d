import { createContext } from 'react';

/** The message whose files are shown, as far as voice notes tell of it. */
export type VoiceNoteOwner = {
  messageId: string;
  conversationId: string;
  seq: number;
  /** Their name. */
  author: string;
  /** The person's own. */
  mine: boolean;
};

/** Set around the files of a chat message. */
export const VoiceNoteOwnerContext = createContext<VoiceNoteOwner | null>(null);
