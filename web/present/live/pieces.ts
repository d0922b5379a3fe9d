/**
 * Messages of any length. What is too long for one packet goes in pieces, which arrive in their order: nothing that was said
 * later is heard before the end of what was said first.
 */
import { MOST_SENT_BYTES } from '#web/calls/public/media-room.ts';

/** In front of each piece. No message begins so: all are JSON. */
const [FIRST, MORE, LAST] = [1, 2, 3] as const;
const PIECE_BYTES = MOST_SENT_BYTES - 1;

export function inPieces(message: Uint8Array): Uint8Array[] {
  if (message.length <= MOST_SENT_BYTES) return [message];
  const count = Math.ceil(message.length / PIECE_BYTES);
  return Array.from({ length: count }, (_, place) => {
    const piece = message.subarray(place * PIECE_BYTES, (place + 1) * PIECE_BYTES);
    const whole = new Uint8Array(1 + piece.length);
    whole[0] = place === 0 ? FIRST : place === count - 1 ? LAST : MORE;
    whole.set(piece, 1);
    return whole;
  });
}

/** Takes the packets of one sender. Answers the message that is whole with this one, or null. */
export function pieceReader(): (packet: Uint8Array) => Uint8Array | null {
  /** Null while there is no beginning: whoever comes in the middle waits for the next message. */
  let pieces: Uint8Array[] | null = null;
  return (packet) => {
    const mark = packet[0];
    if (mark !== FIRST && mark !== MORE && mark !== LAST) return packet;
    if (mark === FIRST) pieces = [];
    pieces?.push(packet.subarray(1));
    if (mark !== LAST || !pieces) return null;
    const message = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
    let at = 0;
    for (const piece of pieces) {
      message.set(piece, at);
      at += piece.length;
    }
    pieces = null;
    return message;
  };
}
