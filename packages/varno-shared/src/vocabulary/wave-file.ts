/** Sound as every program reads it: a head that says what follows, and the samples. */
export const pcmToWav = (samples: Int16Array<ArrayBuffer>, rate: number): Blob =>
  new Blob([waveHead(samples, rate), samples], { type: 'audio/wav' });

export function waveHead(samples: Int16Array, rate: number): ArrayBuffer {
  const head = new DataView(new ArrayBuffer(44));
  const write = (at: number, text: string) => {
    for (let place = 0; place < text.length; place++) head.setUint8(at + place, text.charCodeAt(place));
  };
  write(0, 'RIFF');
  head.setUint32(4, 36 + samples.byteLength, true);
  write(8, 'WAVEfmt ');
  head.setUint32(16, 16, true);
  // One channel of plain numbers.
  head.setUint16(20, 1, true);
  head.setUint16(22, 1, true);
  head.setUint32(24, rate, true);
  head.setUint32(28, rate * 2, true);
  head.setUint16(32, 2, true);
  head.setUint16(34, 16, true);
  write(36, 'data');
  head.setUint32(40, samples.byteLength, true);
  return head.buffer;
}
