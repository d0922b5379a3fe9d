/** Sibbo's listener with a room of made-up people, without a call around it. */
import type { ListenRoom } from '#web/meetings/listening/announcement.ts';
import { createSibboListener } from '#web/meetings/listening/listener.ts';

declare global {
  interface Window {
    listening: {
      /** Lets so many people talk all the time. */
      gather: (people: number) => Promise<void>;
      /** Resolves once it hears them. */
      begin: () => Promise<void>;
      end: () => void;
    };
  }
}

/**
 * Stays null until gather has finished; the listener reads it through a function, so it gets
 * whatever stands here when it asks.
 */
let room: ListenRoom | null = null;
let listener: ReturnType<typeof createSibboListener> | undefined;

window.listening = {
  gather: async (people) => {
    const context = new AudioContext();
    // A browser may create the context suspended, and then the tones would be silent.
    await context.resume();
    const voices = Array.from({ length: people }, (_, number) => {
      const voice = context.createMediaStreamDestination();
      // Each person gets a pitch of their own: person 0 has 300 Hz, person 3 has 420 Hz.
      const tone = new OscillatorNode(context, { frequency: 300 + 40 * number });
      tone.connect(voice);
      tone.start();
      const [track] = voice.stream.getAudioTracks();
      if (!track) throw new Error('There is no sound.');
      return { identity: `person ${number}`, name: `Person ${number}`, track };
    });
    room = { tracks: () => voices, publishSound: async () => () => {} };
  },
  begin: () =>
    new Promise((resolve) => {
      // Only the status 'listening' resolves the promise, and later ones change nothing. If it
      // never comes, begin stays pending.
      listener = createSibboListener({
        path: '/calls/1/sibbo',
        meetingId: crypto.randomUUID(),
        room: () => room,
        onStatus: (status) => status === 'listening' && resolve(),
      });
    }),
  // Does nothing when begin has not been called yet.
  end: () => listener?.stop(),
};
