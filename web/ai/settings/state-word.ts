import { translate } from '#web/foundation/words.ts';

/** In the middle of a sentence. */
export const stateWord = (isOn: boolean): string => (isOn ? translate('on') : translate('off'));
