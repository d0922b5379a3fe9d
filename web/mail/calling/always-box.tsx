/*
 * Draws the checkbox that makes a choice of app permanent, with the wording for calls or for
 * texts. It stores nothing: the tick lives in the parent.
 */
import controls from '#web/foundation/look/controls.module.css';
import { translate } from '#web/foundation/words.ts';
import type { KIND_WORDS } from './calling-words.ts';

export type ForGood = {
  /**
   * The entry for calls or the one for texts, taken from the table's own type.
   */
  words: (typeof KIND_WORDS)[keyof typeof KIND_WORDS];
  /** The choice holds from now on. */
  isForGood: boolean;
  setForGood: (isForGood: boolean) => void;
};

export function AlwaysBox({ words, isForGood, setForGood }: ForGood) {
  return (
    <label className={controls.choice}>
      <input type="checkbox" checked={isForGood} onChange={({ target }) => setForGood(target.checked)} />
      <span>
        {translate(words.always)}
        <small>
          {translate('It then opens straight away on this device. Change it in Settings, Appearance.')}
        </small>
      </span>
    </label>
  );
}
