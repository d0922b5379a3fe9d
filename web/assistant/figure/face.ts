/**
 * The face chooses the eyes, the effects and a style class.
 */
export type Face = 'happy' | 'idea' | 'numbers' | 'thinking' | 'sleepy' | 'hooray' | 'dizzy' | 'unsure';
