import { z } from 'zod';
import { text } from './form.ts';

/** Only a bound on what is read: whether it makes a nickname is judged, and told, by the nickname check. */
export const nicknameRequestRule = z.object({ nickname: text(0, 200).nullable() });
