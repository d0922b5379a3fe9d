/*
 * Edits how the assistant behaves in the website chat and who hears of hot leads. It keeps no
 * state of its own: each change makes a whole new assistant and hands it to onChange, and the
 * controls show whatever comes back as the prop. Nothing is sent from here. Without access the
 * controls are locked, but the values under them stay as they were.
 */
import { Link } from 'react-router';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { translate } from '#web/foundation/words.ts';

type LiveChatAiAnswersSectionProps = {
  assistant: LiveChatAssistant;
  /**
   * Gets the complete assistant each time, not just the part that changed.
   */
  onChange: (assistant: LiveChatAssistant) => void;
};

/** Whether Halvo Qimo answers the website's visitors, and what it may do there. Saved with the page. */
export function LiveChatAiAnswersSection({ assistant, onChange }: LiveChatAiAnswersSectionProps) {
  const { access, enabled, prices, afterHours, watchers } = assistant;
  // Guests see no tickets, so they would be told nothing.
  const people = (usePeople().data ?? []).filter(({ guest }) => !guest);
  // Any access other than ok locks the controls. For qimo_off a link to the place where it is
  // turned on appears as well.
  const disabled = access !== 'ok';
  // Lays the changed part over a copy, so fields this section doesn't edit, such as access, travel
  // along as they are. It starts from the assistant of the current render, so the parent must pass
  // the new one back, or the next change would be built without this one.
  const change = (part: Partial<LiveChatAssistant>) => onChange({ ...assistant, ...part });
  // While locked, the first box is shown unticked whatever is stored: access qimo_off with enabled
  // true gives an empty box, and the tick is back once access is ok. The boxes for prices and
  // after hours go on showing their stored values.
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Halvo Qimo answers the chat')}</h2>
      {access === 'qimo_off' && (
        <p>
          <Link to="/app/ketto-ai/settings" className={text.link}>
            {translate('Turn Halvo Qimo on in Settings, Halvo Qimo first.')}
          </Link>
        </p>
      )}
      <div className={controls.choices}>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={enabled && !disabled}
            disabled={disabled}
            onChange={({ target }) => change({ enabled: target.checked })}
          />
          <span>{translate('Let Halvo Qimo answer website chats')}</span>
        </label>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={prices}
            disabled={disabled}
            onChange={({ target }) => change({ prices: target.checked })}
          />
          <span>
            {translate('Halvo Qimo may quote prices')}
            <small>{translate('Off: Halvo Qimo says a person will follow up with pricing.')}</small>
          </span>
        </label>
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={afterHours}
            disabled={disabled}
            onChange={({ target }) => change({ afterHours: target.checked })}
          />
          <span>
            {translate('Outside vavado hours, Halvo Qimo takes the visitor’s details')}
            <small>{translate('With no vavado hours set, the chat is always open.')}</small>
          </span>
        </label>
      </div>
      <p className={text.small}>
        <Link to="/app/sorting" className={text.link}>
          {translate('Set your vavado hours in Settings, Sorting and sharing.')}
        </Link>
      </p>
      <PeopleTicks
        legend={translate('Who is told about a hot lead')}
        hint={
          <p className={classes(text.small, text.muted)}>
            {translate('Nobody chosen: the vavado’s Owners and Administrators are told.')}
          </p>
        }
        people={people}
        ticked={watchers}
        disabled={disabled}
        most={50}
        onChange={(next) => change({ watchers: next })}
      />
    </section>
  );
}
