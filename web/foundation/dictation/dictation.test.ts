/*
 * Follows a dictation from start() to the words reaching whoever spoke them, without microphone or
 * network: `record` takes the place of recordSound, and `sent` that of fetch. A speaker joins with
 * showIn, which returns the function to leave again, and the tests look at which of its callbacks
 * is called with what. Both mocks are shared and set up anew before each test; who is asking, set
 * with askAs, is shared too and has to be put back. The last tests check the helpers for text
 * alone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { POLISH_MAX_CHARS } from '#shared/vocabulary/dictation.ts';
import { askAs } from '../api.ts';
import { createDictation, type Speaker } from './dictation.ts';
import { lengthToPolish } from './polish-text.ts';
import { appendSpoken, withSpoken } from './written-text.ts';

/**
 * Vitest moves vi.mock above the imports, so what its factory uses has to be hoisted along with
 * it.
 */
const { record } = vi.hoisted(() => ({ record: vi.fn() }));
// Only recordSound is replaced; the rest of the module stays real.
vi.mock(import('./record-sound.ts'), async (original) => ({ ...(await original()), recordSound: record }));

const sent = vi.spyOn(globalThis, 'fetch');
const heard = (text: string, demo = false) =>
  Response.json({ transcript: { text, seconds: 3, engine: { model: '', demo } } });

/**
 * `satisfies` checks the shape but keeps the mock types, so that tests can read `.mock` of each
 * callback.
 */
const speaker = () => ({ onText: vi.fn(), onLateText: vi.fn(), toast: vi.fn() }) satisfies Speaker;

/** Recording ends at once, after so many seconds. */
const recordFor = (seconds: number, type = 'audio/webm') =>
  record.mockResolvedValue({
    finish: vi.fn(),
    cancel: vi.fn(),
    sound: Promise.resolve({ bytes: new Blob(['sound'], { type }), seconds }),
  });

beforeEach(() => {
  // Drops the calls and answers of the test before, so a test that expects a request sets its own
  // answer.
  sent.mockReset();
  recordFor(3);
});

test('what could not be sent is kept, and goes again when the speaker says so', async () => {
  const dictation = createDictation('/voice/transcribe');
  const ann = speaker();
  dictation.showIn(() => ann);
  // The first request fails as fetch does without a connection, the second one is answered.
  sent.mockRejectedValueOnce(new TypeError('offline')).mockResolvedValueOnce(heard('the key is here'));
  await dictation.start();
  expect(dictation.state.get()).toEqual({ is: 'idle' });
  // The third argument of the toast is its button: a label and what a click does.
  const [message, kind, again] = ann.toast.mock.calls[0] ?? [];
  expect([message, kind, again?.label]).toEqual([
    expect.stringContaining('Check your connection'),
    'error',
    'Try again',
  ]);
  again?.onClick();
  // The first argument is the text to write, the second what was said. Without polishing they are
  // the same. The click returns before the answer is in, hence the waiting.
  await vi.waitFor(() => expect(ann.onText).toHaveBeenCalledWith('the key is here', 'the key is here'));
  // The offer stands a while longer, and does nothing more.
  again?.onClick();
  // Two are the failed request and the one repeat; the second click added none.
  expect(sent).toHaveBeenCalledTimes(2);
});

test('whoever leaves while it is written down finds the words in their text', async () => {
  const dictation = createDictation('/voice/transcribe');
  const ann = speaker();
  const leave = dictation.showIn(() => ann);
  // Held back by hand, so that leaving falls between the request and its answer.
  const answer = Promise.withResolvers<Response>();
  sent.mockReturnValue(answer.promise);
  const talking = dictation.start();
  await vi.waitFor(() => expect(dictation.state.get()).toEqual({ is: 'sending' }));
  leave();
  answer.resolve(heard('the key is here'));
  await talking;
  expect(ann.onText).not.toHaveBeenCalled();
  expect(ann.onLateText).toHaveBeenCalledWith('the key is here');
});

test('words that should have been polished are in their place before anybody hears why they are not', async () => {
  const dictation = createDictation('/voice/transcribe');
  const order: string[] = [];
  dictation.showIn(() => ({
    ...speaker(),
    onText: (spoken) => order.push(spoken),
    polish: (spoken) => Promise.resolve({ text: spoken, afterwards: () => order.push('why') }),
  }));
  // `polish` gives the words back unchanged, as it would after a failure, with the reason in
  // `afterwards`. That must run after onText, or people would read why before they see their
  // words.
  sent.mockResolvedValue(heard('the key is here'));
  await dictation.start();
  expect(order).toEqual(['the key is here', 'why']);
});

test('whoever leaves while they talk turns the microphone off, and can have it written down later', async () => {
  // This sound ends only when `finish` is called, so `talking` can end only if leaving stops the
  // recording.
  const sound = Promise.withResolvers<{ bytes: Blob; seconds: number }>();
  const finish = vi.fn(() =>
    sound.resolve({ bytes: new Blob(['sound'], { type: 'audio/webm' }), seconds: 90 }),
  );
  record.mockResolvedValue({ finish, cancel: vi.fn(), sound: sound.promise });
  const dictation = createDictation('/voice/transcribe');
  const ann = speaker();
  const leave = dictation.showIn(() => ann);
  const talking = dictation.start();
  await vi.waitFor(() => expect(dictation.state.get().is).toBe('recording'));
  // Another box shows the same text at once.
  leave();
  const leaveThat = dictation.showIn(() => ann);
  // Gives a stop set off by the first leaving time to happen, before the next line says that it
  // did not.
  await new Promise((resolve) => setTimeout(resolve));
  expect(finish).not.toHaveBeenCalled();

  // Now no box shows the dictation: the recording finishes, but the sound is kept and not sent.
  leaveThat();
  await talking;
  expect(finish).toHaveBeenCalled();
  expect(sent).not.toHaveBeenCalled();
  expect(ann.toast.mock.lastCall?.[2]?.label).toBe('Write it down');
  // A page that closes now would lose it.
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false);

  dictation.showIn(() => ann);
  sent.mockResolvedValue(heard('the key is here'));
  // Starting again sends the kept sound. Once its words are in the text, the page may close
  // without a question.
  await dictation.start();
  expect(ann.onText).toHaveBeenCalledWith('the key is here', 'the key is here');
  expect(window.dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true);
});

test('what was said in one organization is not written down in another, and is kept until its speaker is back', async () => {
  const sound = Promise.withResolvers<{ bytes: Blob; seconds: number }>();
  record.mockResolvedValue({ finish: vi.fn(), cancel: vi.fn(), sound: sound.promise });
  // The exclamation mark would give away a polished text.
  const polish = vi.fn(async (text: string) => ({ text: `${text}!` }));
  const dictation = createDictation('/voice/transcribe');
  const ann = { ...speaker(), polish };
  dictation.showIn(() => ann);
  askAs('ann at the bakery');
  const talking = dictation.start();
  await vi.waitFor(() => expect(dictation.state.get().is).toBe('recording'));
  // The organization changes while the recording still runs. Neither its end nor the second
  // start() may send the sound from here.
  askAs('ann at the florist');
  sound.resolve({ bytes: new Blob(['sound'], { type: 'audio/webm' }), seconds: 3 });
  await talking;
  await dictation.start();
  expect(sent).not.toHaveBeenCalled();
  expect(ann.toast).toHaveBeenLastCalledWith(
    expect.stringContaining('another organization'),
    'error',
    expect.anything(),
    expect.anything(),
  );

  // Back where it was said, the same sound may go.
  askAs('ann at the bakery');
  const answer = Promise.withResolvers<Response>();
  sent.mockReturnValue(answer.promise);
  const writing = dictation.start();
  // Nor is it polished there.
  askAs('ann at the florist');
  // The request was already on its way, so its words still arrive. Polishing would be a new
  // request in the other organization, so they stay as they were said.
  answer.resolve(heard('the key is here'));
  await writing;
  expect(ann.onText).toHaveBeenCalledWith('the key is here', 'the key is here');
  expect(polish).not.toHaveBeenCalled();
  // Who is asking outlives the test, so it is cleared for those that follow.
  askAs(undefined);
});

test('a page that ends waits for no polish', async () => {
  const dictation = createDictation('/voice/transcribe');
  // A polish that never ends: only `pagehide` can bring `talking` to its end.
  const ann = { ...speaker(), polish: () => new Promise<never>(() => {}) };
  dictation.showIn(() => ann);
  sent.mockResolvedValue(heard('the key is here'));
  const talking = dictation.start();
  await vi.waitFor(() => expect(dictation.state.get()).toEqual({ is: 'polishing' }));
  window.dispatchEvent(new Event('pagehide'));
  await talking;
  expect(ann.onText).toHaveBeenCalledWith('the key is here', 'the key is here');
});

// Each row breaks one rule only: the first sound has a good format but is too short, the second is
// long enough but of the wrong type.
test.each([
  [0.4, 'audio/webm', 'too short'],
  [3, 'video/webm', 'format we cannot read'],
])('%s seconds of %s are not sent', async (seconds, type, told) => {
  recordFor(seconds, type);
  const dictation = createDictation('/voice/transcribe');
  const ann = speaker();
  dictation.showIn(() => ann);
  await dictation.start();
  // Exactly two arguments, so no button to try again: the same sound would fail again.
  expect(ann.toast).toHaveBeenCalledWith(expect.stringContaining(told), 'error');
  expect(sent).not.toHaveBeenCalled();
});

test('the length that is told is within its limits', async () => {
  const lengths = [];
  for (const [path, seconds] of [
    ['/voice/transcribe', 0.55],
    ['/voice/transcribe', 120.4],
    ['/ketto-ai/voice', 181],
  ] as const) {
    recordFor(seconds);
    // Set anew in each round, because the body of a Response can be read only once.
    sent.mockResolvedValue(heard(''));
    await createDictation(path).start();
    lengths.push(new Headers(sent.mock.lastCall?.[1]?.headers).get('X-Audio-Seconds'));
  }
  // 0.55 is rounded to a tenth, while 120.4 and 181 come down to 120 and 180, each on its own
  // path.
  expect(lengths).toEqual(['0.6', '120', '180']);
});

// appendSpoken gives only what is to be added: the space comes along after “Hello”, but not after
// “Hello ” or in an empty text.
test('spoken words follow a text with one space', () => {
  expect([
    appendSpoken('Hello', 'there'),
    appendSpoken('Hello ', 'there'),
    appendSpoken('', 'Hello'),
  ]).toEqual([' there', 'there', 'Hello']);
  // withSpoken gives the whole text. White space at the end gives way to one space, and a text of
  // nothing else counts as empty.
  expect([withSpoken('Hello \n', 'there'), withSpoken(' \n', 'Hello')]).toEqual(['Hello there', 'Hello']);
});

test('a long text is polished up to a whole word', () => {
  // Without a space there is no word to stop at, so the cut falls at the limit itself.
  expect(lengthToPolish('a'.repeat(9000))).toBe(POLISH_MAX_CHARS);
  // Each “word ” has five characters, so the 1,600th word ends at 1600 × 5 − 1 = 7999, just before
  // its space.
  expect(lengthToPolish('word '.repeat(1800))).toBe(7999);
});
