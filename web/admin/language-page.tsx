/*
 * Lets a person choose a language for themselves or follow their device, and says when translation
 * of messages isn't available. LanguageChoice first saves the choice, then loads and shows its
 * words, and tells a failure of the one from a failure of the other. Whether the focus must be
 * brought back is kept in a module variable, because state inside the component would be lost when
 * the page is made anew.
 */
import { useEffect, useRef, useState } from 'react';
import { LANGUAGE_NAMES, LANGUAGES, type Language } from '#shared/languages.ts';
import { useTranslationStatus } from '#web/ai/public/queries.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { startInLanguage } from '#web/foundation/start-language.ts';
import { Select } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { SettingsColumn } from '#web/foundation/ui/settings-column.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { deviceLanguage, languageName, setLanguage, translate } from '#web/foundation/words.ts';
import style from './language-page.module.css';
import { saveMyLanguage, useMyLanguage } from './queries.ts';

export function LanguagePage() {
  const mine = useMyLanguage();
  const translation = useTranslationStatus();
  // The choice waits for mine.data, not for the language in it, which is null for people who
  // follow their device. The notice asks for exactly false, so nothing is claimed while the
  // translation status is still loading.
  return (
    <>
      <PageHead
        eyebrow={translate('Your settings')}
        title={translate('Language')}
        lead={translate(
          'Choose the language for Halvo Varno. Messages and alerts Halvo Varno sends you follow it.',
        )}
      />
      <SettingsColumn>
        <section className={classes(panel.panel, panel.form)}>
          {mine.data ? <LanguageChoice language={mine.data.language} /> : <ErrorNotice error={mine.error} />}
          {mine.isPending && <SkeletonRows rows={1} />}
        </section>
        <section className={classes(panel.panel, panel.form)}>
          <h2>{translate('Messages in other languages')}</h2>
          <p>
            {translate(
              "Messages written in another language are shown translated into your language, with the original one tap away. Translation runs on Halvo Varno's server; the words are not kept anywhere else.",
            )}
          </p>
          {translation.data?.available === false && (
            <Notice kind="info">{translate('Translation is not available on this Halvo Varno yet.')}</Notice>
          )}
        </section>
      </SettingsColumn>
    </>
  );
}

/** A new language makes the page anew: the focus has to find its way back. */
let focusIsLost = false;

function LanguageChoice({ language }: { language: Language | null }) {
  const toast = useToast();
  const list = useRef<HTMLSelectElement>(null);
  // The choice is wrapped in an object because null is itself a choice: null alone means nothing
  // is being saved, { choice: null } that "Follow this device" is.
  const [saving, setSaving] = useState<{ choice: Language | null } | null>(null);
  const [failed, setFailed] = useState(false);
  // Runs on mount and whenever saving changes, so it serves a page made anew as well as one that
  // stayed. It waits until saving is over, since a disabled list can't take the focus. The flag is
  // cleared before looking, which gives one try per choice, and focus that isn't lost is left
  // where it is.
  useEffect(() => {
    if (!focusIsLost || saving) return;
    focusIsLost = false;
    if (isFocusLost()) list.current?.focus();
  }, [saving]);

  async function choose(choice: Language | null) {
    focusIsLost = true;
    setFailed(false);
    setSaving({ choice });
    try {
      await saveMyLanguage(choice);
      await showIn(choice);
    } catch {
      // showIn catches a failed setLanguage itself, so what arrives here is a choice that wasn't
      // saved.
      setFailed(true);
    }
    // Reached after success and failure alike. It enables the list again, which then shows the
    // saved language, and sets off the effect that returns the focus.
    setSaving(null);
  }

  async function showIn(choice: Language | null) {
    try {
      // The toast waits for the words, so that it is already said in the new language.
      await setLanguage(choice);
      toast(translate('Language saved.'));
    } catch {
      toast(translate('Language saved, but its words did not load. Reload the page to see them.'), 'error');
      // Or they come by themselves, as soon as that works.
      void startInLanguage(choice);
    }
  }

  return (
    <div>
      <Select
        ref={list}
        label={translate('My language')}
        value={(saving ? saving.choice : language) ?? ''}
        disabled={saving !== null}
        onKeyDown={openByKeys}
        onChange={({ target }) => void choose((target.value as Language) || null)}
      >
        <option value="">
          {translate('Follow this device ({language})', { language: languageName(deviceLanguage()) })}
        </option>
        {LANGUAGES.map((code) => (
          <option key={code} value={code}>
            {languageLabel(code)}
          </option>
        ))}
      </Select>
      <p role="status" className={classes(style.status, failed && style.failed)}>
        {saving && translate('Saving…')}
        {failed && translate('Could not save your language just now. Try again.')}
      </p>
    </div>
  );
}

/** A language as its speakers call it, then as the reader does. */
export function languageLabel(code: Language): string {
  // For an English reader 'de' gives "Deutsch · German", for a German one just "Deutsch". Capitals
  // are ignored, so "français" and "Français" would count as one name, written as its speakers do.
  const { own } = LANGUAGE_NAMES[code];
  const name = languageName(code);
  return name.toLowerCase() === own.toLowerCase() ? own : `${own} · ${name}`;
}
