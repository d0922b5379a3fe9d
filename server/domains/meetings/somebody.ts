/** Who speaks, as long as nobody knows. */
export const SOMEBODY = 'Speaker';
