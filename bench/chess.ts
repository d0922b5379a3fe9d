/** How long the chess rules take for every position of the first four moves. More than two seconds is too slow. */
import { chessStart, countChessPositions, readChessPosition } from '#shared/games/count-chess-positions.ts';

const start = performance.now();
const count = countChessPositions(readChessPosition(chessStart), 4);
const seconds = (performance.now() - start) / 1000;

if (count !== 197_281) throw new Error(`Counted ${count} positions instead of 197,281.`);
console.log(`${count} positions in ${seconds.toFixed(2)} s`);
