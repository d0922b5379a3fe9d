/*
 * Runs uploads of a film of three pieces through the real upload store, against a small server
 * made of a stubbed `fetch`. That server keeps the pieces in order and notes the requests it gets;
 * a test can put a fault in place of its next answer to a given request. The tests then compare
 * the requests, the pieces held and the state of the upload. Server and faults start empty before
 * each test.
 */
import { sha256 as digest } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { asTempLink, inPieces } from '../public/sending/large-files.ts';
import { cancelUpload, getUpload, retryUpload, startUpload, stopUpload } from './upload-store.ts';

/** A large file whose parts only say where they are in it. */
const film = Object.defineProperties(new File([], 'film.bin'), {
  size: { value: 2 * UPLOAD_PIECE_BYTES + 1000 },
  slice: { value: (start: number, end: number) => new Blob([`${start}-${end}`]) },
});
/**
 * The end is not cut to the size of the film, not even for the last piece, because the sender asks
 * `slice` for a full stretch each time.
 */
const partOf = (number: number) => `${number * UPLOAD_PIECE_BYTES}-${(number + 1) * UPLOAD_PIECE_BYTES}`;

/** What a small server holds, and what it was asked. */
let pieces: string[];
let asked: string[];
/** What it answers to the next request like this, in place of what it should. */
let faults: Record<string, () => Response | Promise<Response>>;
/**
 * The id given last. An upload that begins anew therefore gets another one, which shows in the
 * addresses of its requests.
 */
let fileId: number;

const refuse = (status: number, message = 'No.') => Response.json({ error: { message } }, { status });

async function answer(method: string, path: string, { headers, body }: RequestInit): Promise<Response> {
  // A beginning has no piece number in its path. It counts as piece 0, since the first piece
  // travels with it.
  const [kind, id, , number = '0'] = path.split('/');
  const held = () => {
    const received = Math.min(film.size, pieces.length * UPLOAD_PIECE_BYTES);
    const record = { id: `${fileId}`, name: film.name, size: film.size };
    const arrival = { pieces: pieces.length, received };
    return Response.json(kind === 'temp-links' ? { link: record, ...arrival } : { file: record, ...arrival });
  };
  // Only pieces come as a Blob. The hash in the header has to fit the bytes, so a wrong one would
  // end the upload with a 400.
  if (body instanceof Blob) {
    const { 'X-Piece-Sha256': sha256 } = headers as Record<string, string>;
    if (sha256 !== bytesToHex(digest(utf8ToBytes(await body.text())))) return refuse(400);
    if (method === 'POST') {
      fileId += 1;
      pieces = [];
    }
    // A piece is taken only when it is the next one: with two held, number 2 fits, and 1 or 3 is
    // refused. The 409 makes the sender ask what is there.
    if (pieces.length !== Number(number)) return refuse(409);
    pieces.push(await body.text());
  } else if (method === 'POST')
    return Response.json({ id, ...JSON.parse((body as string | undefined) ?? '{}') });
  return held();
}

beforeEach(() => {
  [pieces, asked, faults, fileId] = [[], [], {}, 0];
  vi.stubGlobal('fetch', (address: string, request: RequestInit) => {
    const path = address.replace('/api/v1/', '');
    const line = `${request.method} ${path}`;
    asked.push(line);
    const fault = faults[line];
    // A fault serves once. The same request made again gets the real answer.
    delete faults[line];
    return fault ? fault() : answer(request.method ?? '', path, request);
  });
});

/** Somebody keeps coming back to the page, so nothing waits for long. */
const ends = (key: string, state: object) =>
  vi.waitFor(
    () => {
      // Sent again at each look, because the upload may have begun another wait since the last
      // one.
      dispatchEvent(new Event('online'));
      expect(getUpload(key)).toMatchObject(state);
    },
    { timeout: 5000 },
  );

const BEGIN = 'POST file-arrivals';
const ASK = 'GET file-arrivals/1';
/**
 * Piece 0 has no such request, so a film of three pieces needs `BEGIN`, `put(1)` and `put(2)`.
 */
const put = (number: number, id = 1) => `PUT file-arrivals/${id}/pieces/${number}`;
const FINISH = 'POST file-arrivals/1/finish';

test.each<[string, () => void, string[]]>([
  ['all goes well', () => {}, [BEGIN, put(1), put(2), FINISH]],
  [
    'the connection is lost',
    () => Object.assign(faults, { [put(1)]: () => Promise.reject(new TypeError()) }),
    [BEGIN, put(1), put(1), put(2), FINISH],
  ],
  [
    'the server is away',
    () => Object.assign(faults, { [BEGIN]: () => refuse(503), [FINISH]: () => refuse(500) }),
    [BEGIN, BEGIN, put(1), put(2), FINISH, FINISH],
  ],
  [
    'a piece arrived but its answer did not',
    () => {
      faults[put(1)] = () => {
        // The fault replaces the whole answer, so it has to keep the piece itself. The server then
        // holds two, and after `ASK` the sender goes on with number 2 instead of sending 1 again.
        pieces.push(partOf(1));
        return refuse(409);
      };
    },
    [BEGIN, put(1), ASK, put(2), FINISH],
  ],
  [
    'a piece is missing at the end',
    () => {
      faults[FINISH] = () => {
        // With two of three pieces left, `ASK` sets the sender back to number 2, and it sends that
        // one before it finishes again.
        pieces.pop();
        return refuse(409);
      };
    },
    [BEGIN, put(1), put(2), FINISH, ASK, put(2), FINISH],
  ],
])('%s', async (_, prepare, requests) => {
  prepare();
  const key = startUpload(film, inPieces(film));
  await ends(key, { state: 'ready', received: film.size, dto: { id: '1' } });
  expect(asked).toEqual(requests);
  // Each piece is there once and in its place, whatever went wrong on the way.
  expect(pieces).toEqual([0, 1, 2].map(partOf));
});

test('what the server does not want ends at once', async () => {
  faults[put(1)] = () => refuse(413, 'Too large.');
  const key = startUpload(film, inPieces(film));
  await ends(key, { state: 'failed', error: 'Too large.', canRetry: false });
  // A 413 is not among the answers that may pass, so `put(1)` is not tried again, and what the
  // server holds is deleted.
  expect(asked).toEqual([BEGIN, put(1), 'DELETE file-arrivals/1']);
});

/** An upload that the person has stopped while its second piece was on its way. */
async function stopped(): Promise<string> {
  const onItsWay = Promise.withResolvers<Response>();
  faults[put(1)] = () => onItsWay.promise;
  const key = startUpload(film, inPieces(film));
  await vi.waitFor(() => expect(asked).toContain(put(1)));
  stopUpload(key);
  // The piece still arrives after the stop. Its answer counts, which is why two pieces are
  // reported as received.
  pieces.push(partOf(1));
  onItsWay.resolve(new Response(null, { status: 204 }));
  await ends(key, { state: 'failed', error: 'Sending stopped.', received: 2 * UPLOAD_PIECE_BYTES });
  // From here on, the tests see only what is asked after the stop.
  asked = [];
  return key;
}

test('what the person has stopped waits for them, and goes on where it was', async () => {
  const key = await stopped();
  dispatchEvent(new Event('online'));
  expect(getUpload(key)?.state).toBe('failed');
  retryUpload(key);
  await ends(key, { state: 'ready' });
  // The road has kept its id. It first asks how far the server is, hears of two pieces, and sends
  // just the third.
  expect(asked).toEqual([ASK, put(2), FINISH]);
});

test('what the server has given up begins anew, unless a message names it', async () => {
  const unsent = await stopped();
  faults[ASK] = () => refuse(404);
  retryUpload(unsent);
  await ends(unsent, { state: 'ready', dto: { id: '2' } });
  // After a 404 the sender forgets id and position, and all three pieces go to a new arrival with
  // the id 2.
  expect(asked).toEqual([ASK, BEGIN, put(1, 2), put(2, 2), 'POST file-arrivals/2/finish']);

  // The next upload has to get the id 1 again, for which `ASK` and `put(1)` are written.
  fileId = 0;
  const sent = await stopped();
  // Unlike a 404, a 410 is not forgotten but ends the upload: a new arrival would have another id
  // than the one the message names.
  faults[ASK] = () => refuse(410, 'This file did not arrive.');
  retryUpload(sent);
  await ends(sent, { state: 'failed', error: 'This file did not arrive.', canRetry: false });
  expect(asked).not.toContain(BEGIN);
});

test('nothing stays of what nobody wants any more', async () => {
  const key = await stopped();
  cancelUpload(key);
  expect(asked).toEqual(['DELETE file-arrivals/1']);
});

test('a temporary link takes the lifetime that was chosen last', async () => {
  let minutes = 30;
  const finish = 'POST temp-links/1/finish';
  faults[finish] = () => {
    // The choice changes while the first finish is on its way. Its answer still says 30, so a
    // second finish has to bring the 120.
    minutes = 120;
    return Response.json({ id: '1', minutes: 30 });
  };
  const key = startUpload(
    film,
    asTempLink(film, () => minutes),
  );
  await ends(key, { state: 'ready', link: { id: '1', minutes: 120 } });
  expect(asked.slice(-2)).toEqual([finish, finish]);
});
