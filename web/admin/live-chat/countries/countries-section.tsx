/*
 * Shows the countries whose visitors may chat, each with a button to remove it, and a select to
 * add another. It holds no choice of its own: both controls hand a complete new list to
 * `onChange`, and the parent passes the result back as `chosen`. The select offers just the
 * countries that are not chosen yet. A notice appears when the country lookup is off or not
 * loaded, as every visitor can chat then.
 */
import { X } from 'lucide-react';
import { useRef } from 'react';
import type { LiveChatSettings } from '#shared/records/live-chat.ts';
import { GEO_CREDIT } from '#shared/vocabulary/live-chat.ts';
import { COUNTRIES } from '#shared/vocabulary/zone-countries.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { byName } from '#web/foundation/name-order.ts';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { currentLanguage, translate } from '#web/foundation/words.ts';
import style from './countries.module.css';

type LiveChatCountriesSectionProps = {
  /** By their two letters, in the order in which they were added. */
  chosen: readonly string[];
  /** The organization has saved a choice before. */
  hasChosen: boolean;
  /**
   * Two values bring up a notice, `not_loaded` and `off`; with others there is none.
   */
  countryCheck: LiveChatSettings['countryCheck'];
  /**
   * Gets the whole new list, not just the country that was added or removed.
   */
  onChange: (chosen: string[]) => void;
};

/** From where visitors of the website may chat. */
export function LiveChatCountriesSection({
  chosen,
  hasChosen,
  countryCheck,
  onChange,
}: LiveChatCountriesSectionProps) {
  const list = useRef<HTMLUListElement>(null);
  const nameOf = countryNamer();
  const left = byName(
    COUNTRIES.filter((code) => !chosen.includes(code)).map((code) => ({ code, name: nameOf(code) })),
  );
  // Runs while at least two chips are shown, because the button of a single one is disabled. That
  // keeps the list from becoming empty.
  function remove(code: string) {
    // The chip after the removed one moves into this place once the shorter list is drawn.
    const place = chosen.indexOf(code);
    onChange(chosen.filter((other) => other !== code));
    // The focus stays among the countries. The last one's button is disabled then, and takes none.
    requestAnimationFrame(() => {
      // Looked up a frame later, to give React time to draw the list without the removed chip.
      const buttons = list.current?.querySelectorAll('button') ?? [];
      // Of three chips, removing the one at place 1 focuses the button that is now at 1; removing
      // the one at place 2 is capped to 1. Without buttons the index is -1 and nothing is focused.
      buttons[Math.min(place, buttons.length - 1)]?.focus();
    });
  }
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Countries')}</h2>
      <p>{translate('Visitors from these countries can chat. Everyone else sees no bubble.')}</p>
      {!hasChosen && (
        <p className={classes(text.small, text.muted)}>
          {translate('Your own country, from your vavado’s time zone. Add the other countries you serve.')}
        </p>
      )}
      <ul ref={list} aria-label={translate('Countries')} className={style.chosen}>
        {chosen.map((code) => {
          // The button shows only an icon, so its name has to say which country it removes.
          const label = translate('Remove {name}', { name: nameOf(code) });
          return (
            <li key={code} className={controls.chip}>
              {nameOf(code)}
              <PlainButton
                title={label}
                aria-label={label}
                disabled={chosen.length === 1}
                onClick={() => remove(code)}
              >
                <X />
              </PlainButton>
            </li>
          );
        })}
      </ul>
      <Select
        label={translate('Add a country')}
        value=""
        onChange={({ target }) => {
          // The select's value is fixed to the empty string, so it returns to "Choose…" after each
          // pick. Picking that option itself changes nothing, and a code that is already chosen is
          // not added twice.
          if (target.value && !chosen.includes(target.value)) onChange([...chosen, target.value]);
        }}
      >
        <option value="">{translate('Choose…')}</option>
        {left.map(({ code, name }) => (
          <option key={code} value={code}>
            {name}
          </option>
        ))}
      </Select>
      {countryCheck === 'not_loaded' && (
        <Notice kind="warn">
          {translate(
            'The country list is not loaded on this server yet, so every visitor can chat for now. It loads itself; check again later.',
          )}
        </Notice>
      )}
      {countryCheck === 'off' && (
        <Notice kind="info">
          {translate('This server does not look up where visitors are, so every visitor can chat.')}
        </Notice>
      )}
      <p className={text.small}>
        <a className={text.link} href={GEO_CREDIT.url} target="_blank" rel="noopener noreferrer">
          {translate(GEO_CREDIT.text)}
        </a>
      </p>
    </section>
  );
}

/** Names in the language in use, or the two letters where the browser has no names. */
function countryNamer(): (code: string) => string {
  const names =
    'DisplayNames' in Intl ? new Intl.DisplayNames([currentLanguage()], { type: 'region' }) : undefined;
  // `of` gives the code back by itself for a well-formed region it cannot name, so the fallback is
  // mainly for a missing `names`. A code that is not shaped like a region makes `of` throw.
  return (code) => names?.of(code) ?? code;
}
