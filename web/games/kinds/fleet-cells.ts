/** A1 to J10: the column's letter and the row's number. */
export const fleetCellName = (cell: number): string =>
  `${'ABCDEFGHIJ'[cell % 10]}${Math.floor(cell / 10) + 1}`;
