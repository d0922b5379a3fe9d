/*
 * Places a fleet at random, ship by ship, with `fleetPlacement` deciding whether each one fits
 * beside those already placed.
 */
import { fleetPlacement } from '#shared/games/boards.ts';
import { fleetShipSizes } from '#shared/vocabulary/games.ts';

export type PlacedShip = { cell: number; dir: 'h' | 'v'; cells: readonly number[] };

const ATTEMPTS = 200;

/** Five ships at places left to chance, or null when none was found. */
export function randomFleet(random: () => number = Math.random): readonly PlacedShip[] | null {
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const fleet: PlacedShip[] = [];
    for (const size of fleetShipSizes) {
      const ship = randomShip(fleet, size, random);
      // The fleet stays too short to be returned, and the next attempt starts again from empty
      // water.
      if (!ship) break;
      fleet.push(ship);
    }
    if (fleet.length === fleetShipSizes.length) return fleet;
  }
  return null;
}

function randomShip(fleet: readonly PlacedShip[], size: number, random: () => number): PlacedShip | null {
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    // A whole number from 0 to 99, as `random` stays below 1: 0.37 gives 37.
    const cell = Math.floor(random() * 100);
    const dir = random() < 0.5 ? 'h' : 'v';
    const cells = fleetPlacement(fleet, cell, dir, size);
    if (cells) return { cell, dir, cells };
  }
  return null;
}
