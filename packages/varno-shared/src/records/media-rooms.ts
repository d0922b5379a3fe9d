/** How pages reach each other without a media service: the server tells who is there and carries their signals. */

/** One connection in a room. Whoever comes later has a higher `id`, and offers to connect. */
export type RoomPlace = {
  id: number;
  identity: string;
  name: string;
  /** Present where not everybody may send sound and picture. */
  mayPublish?: boolean;
  /** What the server tells of them, beside what they tell themselves. */
  attributes?: Readonly<Record<string, string>>;
};

/** What a page says to another one until they are connected. `attempt` counts their tries. */
export type RoomSignal = {
  attempt: number;
  description?: { type: 'offer' | 'answer'; sdp: string };
  candidate?: { candidate: string; sdpMid: string | null; sdpMLineIndex: number | null };
  /** The other page should try anew. */
  again?: true;
};

/** Servers that help pages find a way to each other. */
export type IceServer = { urls: string; username?: string; credential?: string };

/** GET …/:key/signals of a call or a presentation, as server-sent events with the name `room`. */
export type RoomEvent =
  | { type: 'welcome'; you: number; iceServers: IceServer[] }
  /** Everyone who is there now. */
  | { type: 'people'; people: RoomPlace[] }
  | { type: 'signals'; from: number; signals: RoomSignal[] }
  /** This connection is not wanted any more, and the stream ends. */
  | { type: 'over'; why: 'moved' | 'left' | 'ended' };
