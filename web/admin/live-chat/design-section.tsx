/*
 * Draws the fields for the bubble, the chat window, the quick-start buttons and the logo. It keeps
 * no state: the values come from `form`, and a control reports just the part it changed through
 * `onEdit`, which the parent has to merge with earlier edits. Parts of the bubble and the window
 * travel under those two keys, while the quick starts go out as one full list. Problems are found
 * by the parent and only shown here, at the bubble's words and its two distances.
 */
import type { ReactNode } from 'react';
import type { LiveChatDesign } from '#shared/rules/live-chat.ts';
import { BUBBLE_ICONS, CHAT_FONTS, LIVE_CHAT_LIMITS, textColourOn } from '#shared/vocabulary/live-chat.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { RadioChoices, Select, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import type { DesignProblems, Edits, LiveChatForm } from './form.ts';
import style from './live-chat.module.css';
import { LogoField } from './logo-field.tsx';

type Bubble = LiveChatDesign['bubble'];
/**
 * The design's window also has `quickStarts`. The form keeps those as a field of their own, so no
 * window edit made here contains them.
 */
type Window = LiveChatDesign['window'];

/**
 * The record covers the whole union, so a new icon fails the type check until it has words here.
 * The words are translated while drawing, because this object is built just once, when the module
 * loads.
 */
const bubbleIconChoices: Record<Bubble['icon'], Word> = {
  chat: wordKey('Chat'),
  question: wordKey('Question mark'),
  wave: wordKey('Waving hand'),
  headset: wordKey('Headset'),
  logo: wordKey('My logo'),
};
/**
 * Gives the words only. Which fonts are offered, and in which order, comes from CHAT_FONTS.
 */
const chatFontChoices: Record<Window['font'], Word> = {
  system: wordKey('Device default'),
  classic: wordKey('Classic'),
  rounded: wordKey('Rounded'),
  serif: wordKey('Serif'),
  mono: wordKey('Typewriter'),
};

type LiveChatDesignSectionProps = {
  /**
   * Narrowed to the three parts that are drawn here, so the section cannot come to depend on the
   * rest of the form.
   */
  form: Pick<LiveChatForm, 'bubble' | 'window' | 'quickStarts'>;
  /**
   * Null as long as there is no logo. The logo can still be chosen for the bubble or the header
   * then; that only brings up a hint.
   */
  logoPath: string | null;
  /** Only what is to be shown. */
  problems: DesignProblems;
  /**
   * The receiver has to merge: `{ bubble: { color } }` carries a single key and must not wipe out
   * other edits of the bubble.
   */
  onEdit: (edits: Edits) => void;
};

/** How the bubble and the chat look on the website. */
export function LiveChatDesignSection({ form, logoPath, problems, onEdit }: LiveChatDesignSectionProps) {
  // From here on `window` means the design of the chat window and hides the browser's global of
  // that name.
  const { bubble, window, quickStarts } = form;
  // Sends the changed keys alone. With the whole bubble in the edits, its untouched parts would
  // count as edited too and cover what a colleague saves.
  const editBubble = (bubble: Partial<Bubble>) => onEdit({ bubble });
  const editWindow = (window: Partial<Window>) => onEdit({ window });
  const uploadFirst = translate('Upload a logo below first');
  // Builds the field for one of the two distances. An emptied number input gives NaN, which stays
  // in the form and is drawn as an empty box, so clearing 24 does not turn it into 0.
  // `checkLiveChatDesign` then reports NaN as no whole number. `min` and `max` do not keep anybody
  // from typing a number outside the range, so that check is needed for those as well.
  const distance = (name: 'sideOffset' | 'bottomOffset', label: string) => (
    <TextField
      type="number"
      min={0}
      max={LIVE_CHAT_LIMITS.bubbleOffset}
      step={1}
      label={label}
      error={problems[name]}
      value={Number.isFinite(bubble[name]) ? bubble[name] : ''}
      onChange={({ target }) => editBubble({ [name]: target.valueAsNumber })}
    />
  );
  // The `tabIndex` of -1 lets code focus the section without making it a stop for the Tab key. The
  // field for the words is drawn for a pill only, yet its text stays in the form: going from pill
  // to round and back shows the same words again. The casts in the two selects hold because their
  // options come from BUBBLE_ICONS and CHAT_FONTS.
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Design')}</h2>
      <Group name={translate('The bubble')}>
        <div className={panel.two}>
          <ColourField
            label={translate('Bubble colour')}
            value={bubble.color}
            onChange={(color) => editBubble({ color })}
          />
          <Select
            label={translate('Icon')}
            hint={bubble.icon === 'logo' && !logoPath && uploadFirst}
            value={bubble.icon}
            onChange={({ target }) => editBubble({ icon: target.value as Bubble['icon'] })}
          >
            {BUBBLE_ICONS.map((icon) => (
              <option key={icon} value={icon}>
                {translate(bubbleIconChoices[icon])}
              </option>
            ))}
          </Select>
        </div>
        <div className={style.radios}>
          <RadioChoices
            legend={translate('Shape')}
            name="shape"
            value={bubble.shape}
            onChange={(shape) => editBubble({ shape })}
            options={[
              { value: 'round', label: translate('Round') },
              { value: 'pill', label: translate('Pill with words') },
            ]}
          />
          <RadioChoices
            legend={translate('Side')}
            name="side"
            value={bubble.side}
            onChange={(side) => editBubble({ side })}
            options={[
              { value: 'left', label: translate('Left') },
              { value: 'right', label: translate('Right') },
            ]}
          />
        </div>
        {bubble.shape === 'pill' && (
          <TextField
            label={translate('Words on the bubble')}
            maxLength={LIVE_CHAT_LIMITS.bubbleWords}
            error={problems.words}
            value={bubble.words}
            onChange={({ target }) => editBubble({ words: target.value })}
          />
        )}
        <div className={classes(panel.two, style.atTop)}>
          {distance('sideOffset', translate('Distance from the side (px)'))}
          {distance('bottomOffset', translate('Distance from the bottom (px)'))}
        </div>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={bubble.hideOnPhones}
            onChange={({ target }) => editBubble({ hideOnPhones: target.checked })}
          />
          <span>{translate('Hide on phones')}</span>
        </label>
      </Group>
      <Group name={translate('The chat window')}>
        <div className={style.accent}>
          <ColourField
            label={translate('Accent colour')}
            hint={translate('Text on it is chosen for contrast')}
            value={window.accent}
            onChange={(accent) => editWindow({ accent })}
          />
          <span style={{ background: window.accent, color: textColourOn(window.accent) }}>
            {translate('Sample text')}
          </span>
        </div>
        <div className={style.radios}>
          <RadioChoices
            legend={translate('Theme')}
            name="theme"
            value={window.theme}
            onChange={(theme) => editWindow({ theme })}
            options={[
              { value: 'light', label: translate('Light') },
              { value: 'dark', label: translate('Dark') },
              { value: 'auto', label: translate('Follow the visitor’s device') },
            ]}
          />
          <RadioChoices
            legend={translate('Corners')}
            name="corners"
            value={window.corners}
            onChange={(corners) => editWindow({ corners })}
            options={[
              { value: 'square', label: translate('Square|corners') },
              { value: 'soft', label: translate('Soft') },
              { value: 'round', label: translate('Round') },
            ]}
          />
          <RadioChoices
            legend={translate('Size')}
            name="size"
            value={window.size}
            onChange={(size) => editWindow({ size })}
            options={[
              { value: 'compact', label: translate('Compact') },
              { value: 'standard', label: translate('Standard') },
              { value: 'tall', label: translate('Tall') },
            ]}
          />
          <RadioChoices
            legend={translate('Header')}
            name="header"
            value={window.header}
            onChange={(header) => editWindow({ header })}
            options={[
              { value: 'none', label: translate('Name only') },
              { value: 'initials', label: translate('Initials') },
              { value: 'logo', label: translate('Logo') },
            ]}
          />
        </div>
        {window.header === 'logo' && !logoPath && (
          <p className={classes(text.small, text.muted)}>{uploadFirst}</p>
        )}
        <Select
          label={translate('Font')}
          value={window.font}
          onChange={({ target }) => editWindow({ font: target.value as Window['font'] })}
        >
          {CHAT_FONTS.map((font) => (
            <option key={font} value={font}>
              {translate(chatFontChoices[font])}
            </option>
          ))}
        </Select>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={window.showRepNames}
            onChange={({ target }) => editWindow({ showRepNames: target.checked })}
          />
          <span>{translate('Show each person’s name on their replies')}</span>
        </label>
        <QuickStarts texts={quickStarts} onChange={(quickStarts) => onEdit({ quickStarts })} />
      </Group>
      <LogoField logoPath={logoPath} />
    </section>
  );
}

/**
 * The group's accessible name is the same text as its visible heading, so both have to come from
 * `name`.
 */
const Group = ({ name, children }: { name: string; children: ReactNode }) => (
  <div role="group" aria-label={name} className={style.group}>
    <h3>{name}</h3>
    {children}
  </div>
);

type ColourFieldProps = { label: string; hint?: string; value: string; onChange: (value: string) => void };

/**
 * `onChange` is taken out before the rest is spread, so callers get the plain value instead of the
 * event. The value has the form of `#1f3a5f`.
 */
const ColourField = ({ onChange, ...field }: ColourFieldProps) => (
  <TextField
    {...field}
    type="color"
    className={style.colour}
    onChange={({ target }) => onChange(target.value)}
  />
);

/**
 * Draws a fixed number of fields, however many texts there are, and hands back the full list with
 * its empty places. `designOf` trims the texts and drops the empty ones for saving, so "Prices",
 * "", "Hours", "" is saved as "Prices", "Hours".
 */
function QuickStarts({ texts, onChange }: { texts: readonly string[]; onChange: (texts: string[]) => void }) {
  // Fills up with empty strings: one saved text and a limit of four give that text and three empty
  // fields. Texts beyond the limit are not drawn and are missing from the list after the next
  // edit.
  const fields = Array.from({ length: LIVE_CHAT_LIMITS.quickStarts }, (_, place) => texts[place] ?? '');
  // `with` returns a copy, so the list of this render stays as it is. Empty places must survive
  // typing: if they were dropped here, clearing the first field would move the later texts up by
  // one while somebody is writing.
  return fields.map((words, place) => (
    <TextField
      // oxlint-disable-next-line react/no-array-index-key -- there are always four, each in its place
      key={place}
      optional
      label={translate('Quick-start button {n}', { n: place + 1 })}
      hint={
        place === 0 &&
        translate('Short words the visitor can tap to start the chat with. Leave empty for none.')
      }
      maxLength={LIVE_CHAT_LIMITS.quickStart}
      value={words}
      onChange={({ target }) => onChange(fields.with(place, target.value))}
    />
  ));
}
