/*
 * Draws the settings page on which a person picks theme, text sizes, spacing and motion. Current
 * values come from hooks and each pick goes straight to a setter, so there is no form state and no
 * save button; the hooks then bring the new value back into the radios. Most choices share one
 * appearance record and are changed a field at a time, while the email text size has its own hook
 * and setter. Labels sit in tables keyed by the allowed values and are translated during
 * rendering, and a status line tells how saving the appearance went.
 */
import { Check } from 'lucide-react';
import {
  type AppearancePrefs,
  DENSITIES,
  MOTIONS,
  TEXT_SIZES,
  THEME_IDS,
  THEMES,
  type ThemeId,
} from '#shared/vocabulary/appearance.ts';
import {
  EMAIL_TEXT_SIZE_LABELS,
  EMAIL_TEXT_SIZE_PX,
  EMAIL_TEXT_SIZES,
} from '#shared/vocabulary/signatures.ts';
import { inEnglish, type Word, wordKey } from '#shared/words.ts';
import {
  type AppearanceSync,
  setAppearance,
  useAppearance,
  useAppearanceSync,
} from '#web/foundation/look/appearance.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { asEnglish, translate } from '#web/foundation/words.ts';
import { setEmailTextSize, useEmailTextSize } from '#web/tickets/public/text-size/queries.ts';
import style from './appearance.module.css';
import { ContactButtonsSettings } from './contact-buttons-settings.tsx';
import { OptionRadio, Options } from './options.tsx';
import { SendKeySettings } from './send-key-settings.tsx';

/**
 * `rem` is the size of the sample letters, not of the app's text. `satisfies` makes the type check
 * fail when a text size is added without an entry here, and `as const` keeps the exact values.
 */
const TEXT_SIZE_SAMPLES = {
  normal: { label: wordKey('Normal'), rem: 1.35 },
  large: { label: wordKey('Large'), rem: 1.7 },
  larger: { label: wordKey('Larger'), rem: 2.05 },
} as const satisfies Record<AppearancePrefs['textSize'], { label: Word; rem: number }>;

/**
 * The first word is the option's label, the second the small line below it. The page reads them by
 * position, so their order matters.
 */
const DENSITY_TEXTS = {
  comfortable: [wordKey('Comfortable'), wordKey('Roomy rows, bigger gaps')],
  compact: [wordKey('Compact'), wordKey('See more at once')],
} as const satisfies Record<AppearancePrefs['density'], readonly [Word, Word]>;

/**
 * Same order as the spacing texts: label first, explanation second. The pair type refuses an entry
 * that lacks one of them.
 */
const MOTION_TEXTS = {
  gentle: [wordKey('Gentle'), wordKey('Soft slides and fades')],
  still: [wordKey('Still'), wordKey('Nothing moves')],
} as const satisfies Record<AppearancePrefs['motion'], readonly [Word, Word]>;

/**
 * Each group maps over its list of allowed values, so a new value appears here once its list and
 * its texts have it. `themesGlassFirst` and the components below are constants declared further
 * down; that works because they are read only when the page renders, after the whole module has
 * run.
 */
export function AppearancePage() {
  // These values decide which radio is current. Each handler passes `setAppearance` only the field
  // that changed, for example `{ density: 'compact' }`, and so names none of the other choices.
  const { theme, followDevice, textSize, density, motion } = useAppearance();
  // Kept apart from the appearance record, so changing it goes through `setEmailTextSize` and not
  // through `setAppearance`.
  const emailTextSize = useEmailTextSize();
  // The email samples turn pixels into `rem` with `px / 10 + 0.5`, which makes them larger than
  // life and their differences easier to see: 16 pixels would give 2.1rem, and 2 pixels more would
  // add 0.2rem. They compare sizes with each other and do not show an email's true size.
  return (
    <>
      <PageHead
        eyebrow={translate('Your settings')}
        title={translate('Appearance')}
        lead={translate(
          'Make Halvo Varno comfortable for the hours you spend in it. Changes apply straight away.',
        )}
      />
      <div className={panel.column}>
        <section className={classes(panel.panel, panel.form)}>
          <h2>{translate('Theme')}</h2>
          <p>{translate('Every theme keeps text easy to read and the main button easy to spot.')}</p>
          <Options legend={translate('Theme')} className={style.themes}>
            {themesGlassFirst.map((id) => (
              <OptionRadio
                key={id}
                name="theme"
                value={id}
                current={theme}
                onPick={() => setAppearance({ theme: id })}
              >
                <Miniature theme={id} />
                <span className={style.name}>
                  {themeOf(id)?.label}
                  {id === theme && (
                    <Badge tone="good">
                      <Check />
                      {translate('In use')}
                    </Badge>
                  )}
                </span>
                <small>{themeDescription(id)}</small>
              </OptionRadio>
            ))}
          </Options>
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={followDevice}
              onChange={({ target }) => setAppearance({ followDevice: target.checked })}
            />
            <span>
              {translate('Go dark when my device does')}
              <small>
                {translate(
                  'A light theme switches to Evening (Glass to Glass Night) while your computer or phone is in dark mode.',
                )}
              </small>
            </span>
          </label>
        </section>

        <section className={classes(panel.panel, panel.form)}>
          <h2>{translate('Text size')}</h2>
          <p>{translate('Everything grows together, buttons included.')}</p>
          <Options legend={translate('Text size')}>
            {TEXT_SIZES.map((size) => (
              <OptionRadio
                key={size}
                name="text-size"
                value={size}
                current={textSize}
                onPick={() => setAppearance({ textSize: size })}
              >
                <Sample rem={TEXT_SIZE_SAMPLES[size].rem} />
                {translate(TEXT_SIZE_SAMPLES[size].label)}
              </OptionRadio>
            ))}
          </Options>
        </section>

        <section className={classes(panel.panel, panel.form)}>
          <h2>{translate('Email text size')}</h2>
          <p>{translate('How big the words in emails are. Chat is not changed.')}</p>
          <Options legend={translate('Email text size')}>
            {EMAIL_TEXT_SIZES.map((size) => (
              <OptionRadio
                key={size}
                name="email-text-size"
                value={size}
                current={emailTextSize}
                onPick={() => void setEmailTextSize(size)}
              >
                <Sample rem={EMAIL_TEXT_SIZE_PX[size] / 10 + 0.5} />
                {translate(EMAIL_TEXT_SIZE_LABELS[size])}
              </OptionRadio>
            ))}
          </Options>
        </section>

        <section className={classes(panel.panel, panel.form)}>
          <div className={panel.two}>
            <div className={style.pair}>
              <h2>{translate('Spacing')}</h2>
              <Options legend={translate('Spacing')}>
                {DENSITIES.map((value) => (
                  <OptionRadio
                    key={value}
                    name="density"
                    value={value}
                    current={density}
                    onPick={() => setAppearance({ density: value })}
                  >
                    {translate(DENSITY_TEXTS[value][0])}
                    <small>{translate(DENSITY_TEXTS[value][1])}</small>
                  </OptionRadio>
                ))}
              </Options>
            </div>
            <div className={style.pair}>
              <h2>{translate('Motion')}</h2>
              <Options legend={translate('Motion')}>
                {MOTIONS.map((value) => (
                  <OptionRadio
                    key={value}
                    name="motion"
                    value={value}
                    current={motion}
                    onPick={() => setAppearance({ motion: value })}
                  >
                    {translate(MOTION_TEXTS[value][0])}
                    <small>{translate(MOTION_TEXTS[value][1])}</small>
                  </OptionRadio>
                ))}
              </Options>
            </div>
          </div>
        </section>

        <PrefSyncStatus />
        <ContactButtonsSettings />
        <SendKeySettings />
      </div>
    </>
  );
}

/** Glass and its dark sister stand first. */
const themesGlassFirst: readonly ThemeId[] = [
  ...THEME_IDS.filter((id) => id.startsWith('glass')),
  ...THEME_IDS.filter((id) => !id.startsWith('glass')),
];

/**
 * Gives undefined when no theme has the id, which is why both callers use `?.`.
 */
const themeOf = (id: ThemeId) => THEMES.find((theme) => theme.id === id);

/** The table marks the theme that once was the default. New devices begin with Glass. */
export function themeDescription(id: ThemeId): string {
  // Cuts the closing sentence off the table's text, together with the space before it: "Calm and
  // bright. The default." becomes "Calm and bright." The `$` limits this to the very end, so the
  // same words elsewhere in a description stay. An unknown id leaves an empty text.
  const description = asEnglish(themeOf(id)?.description.replace(/ The default\.$/, '') ?? '');
  // Only Glass gets the sentence, added as a translated text of its own. Since the table's mark
  // was cut off above, no theme can show it twice or claim it wrongly.
  return id === 'glass' ? `${description} ${translate('The default.')}` : description;
}

/** The app in small: inside of `data-theme`, every colour is that theme's. */
const Miniature = ({ theme }: { theme: ThemeId }) => (
  <span data-theme={theme} aria-hidden="true" className={style.miniature}>
    <span className={style.side}>
      <i />
      <i />
      <i />
      <i />
    </span>
    <span className={style.main}>
      <b />
      <span className={style.tiles}>
        <i />
        <i />
        <i />
      </span>
      <u />
    </span>
  </span>
);

/**
 * Hidden from screen readers, because the option's label beside it already names the size. The
 * size is an inline style, as it comes from a number worked out by the caller.
 */
const Sample = ({ rem }: { rem: number }) => (
  <span aria-hidden="true" className={style.sample} style={{ fontSize: `${rem}rem` }}>
    {inEnglish('Aa')}
  </span>
);

/**
 * `role="status"` lets a screen reader announce a change of the text without moving the focus. The
 * paragraph stays in place in every state and only its content changes, which such announcements
 * rely on.
 */
function PrefSyncStatus() {
  const sync = useAppearanceSync();
  // The tick shows only when nothing is waiting or failed, and the failure style only after a
  // failure. While saving, the text stands alone.
  return (
    <p role="status" className={classes(style.sync, sync === 'failed' && style.failed)}>
      {sync === 'idle' && <Check />}
      {translate(SYNC_TEXTS[sync])}
    </p>
  );
}

/**
 * Has to cover every sync state, since the status line looks its text up without a fallback;
 * `satisfies` enforces that. The failure text tells people that another change tries again, so it
 * must stay true to how `setAppearance` behaves.
 */
const SYNC_TEXTS = {
  saving: wordKey('Saving…'),
  failed: wordKey(
    'Could not save this to your account just now. It is kept in this browser; change anything to try again.',
  ),
  idle: wordKey('Saved to you. Your choices follow you to every computer and phone you sign in on.'),
} as const satisfies Record<AppearanceSync, Word>;
