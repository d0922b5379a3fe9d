/*
 * Checks the two pure functions that decide who shows in a call and how large, with plain objects
 * and no rendering. Tiles are built by a helper, and the layouts that come back are cut down to a
 * mode and names, so that each expectation reads as a short list.
 */
import { expect, test } from 'vitest';
import type { CallMember } from '#shared/records/calls.ts';
import { type CallTileData, chooseCallLayout, waitingTiles } from './layout.ts';

/**
 * The identity serves as the name too, and only 'me' is local.
 */
const tile = (identity: string, more: Partial<CallTileData> = {}): CallTileData => ({
  identity,
  name: identity,
  micOn: true,
  cameraOn: false,
  speaking: false,
  isLocal: identity === 'me',
  held: false,
  videoSid: null,
  ...more,
});
/**
 * Only ben is speaking, which decides the speaker cases below.
 */
const [me, ann, ben, cat] = [tile('me'), tile('ann'), tile('ben', { speaking: true }), tile('cat')];
/**
 * Nothing is chosen here, so each case names only what it changes.
 */
const usual = { speakerView: false, lastSpeaker: null, pinned: null, presenter: undefined };

/** The layout with the names of those whom it shows large and small. */
function chosen(tiles: CallTileData[], choices: Partial<Parameters<typeof chooseCallLayout>[1]> = {}) {
  const layout = chooseCallLayout(tiles, { ...usual, ...choices });
  const names = (some: CallTileData[]) => some.map(({ name }) => name);
  switch (layout.mode) {
    case 'present':
      return ['present', layout.presenter.name, names(layout.strip)];
    case 'solo':
      return ['solo', layout.main?.name, layout.self?.name];
    case 'speaker':
      return ['speaker', layout.stage.name, names(layout.strip)];
    case 'gallery':
    default:
      return ['gallery', layout.size, names(layout.tiles)];
  }
}

test('who is shown how large', () => {
  expect(chosen([me])).toEqual(['solo', undefined, 'me']);
  expect(chosen([me, ann])).toEqual(['solo', 'ann', 'me']);
  // Oneself comes last, although first in the input.
  expect(chosen([me, ann, ben])).toEqual(['gallery', 3, ['ann', 'ben', 'me']]);
  // Seven tiles are one more than the six that are still counted.
  expect(chosen([me, ann, ben, cat, tile('d'), tile('e'), tile('f')])[1]).toBe('many');
  // Nobody is pinned, so ben is large because he is speaking.
  expect(chosen([me, ann, ben], { speakerView: true })).toEqual(['speaker', 'ben', ['ann', 'me']]);
  // Nobody speaks among these three, so the last speaker is taken before ann, who comes first.
  expect(chosen([me, ann, cat], { speakerView: true, lastSpeaker: 'cat' })).toEqual([
    'speaker',
    'cat',
    ['ann', 'me'],
  ]);
  // Pinning oneself is allowed.
  expect(chosen([me, ann, ben], { pinned: 'me' })).toEqual(['speaker', 'me', ['ann', 'ben']]);
  // A presentation goes before the solo mode that two people would otherwise get.
  expect(chosen([me, ann], { presenter: 'me' })).toEqual(['present', 'me', ['ann']]);
  // A presenter without a tile is passed over.
  expect(chosen([me, ann, ben], { presenter: 'gone' })[0]).toBe('gallery');
});

test('people who are not in the room say why, until the call was answered', () => {
  const member = (membershipId: string, state: CallMember['state'], held = false): CallMember => ({
    membershipId,
    name: membershipId,
    state,
    held,
  });
  // Only me and ann are in the room, so dan, who has joined the call, counts as still joining.
  const members = [
    member('me', 'joined'),
    member('ann', 'joined'),
    member('ben', 'ringing'),
    member('cat', 'joined', true),
    member('dan', 'joined'),
    member('eve', 'declined'),
    member('fay', 'missed'),
  ];
  const states = (isAnswered: boolean) =>
    waitingTiles(members, 'me', new Set(['me', 'ann']), isAnswered).map(({ name, waiting }) => [
      name,
      waiting,
    ]);
  const here = [
    ['ben', 'ringing'],
    ['cat', 'held'],
    ['dan', 'joining'],
  ];
  expect(states(true)).toEqual(here);
  // Before an answer, those who declined or missed the call are listed as well.
  expect(states(false)).toEqual([...here, ['eve', 'declined'], ['fay', 'missed']]);
});
