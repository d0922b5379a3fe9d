/** The suggestions of a set-up, each to be kept or left out. */
import type { ReactNode } from 'react';
import type { SetupContent, SetupSettings } from '#shared/records/qimo-setup.ts';
import type { SetupItemChange } from '#shared/rules/qimo-setup.ts';
import type { SetupPart } from '#shared/vocabulary/qimo-setup.ts';
import { inEnglish } from '#shared/words.ts';
import { inBlocks } from '#web/foundation/long-text/in-blocks.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './setup.module.css';
import { hoursText, ruleSentence } from './setup-words.ts';

export type ChangeItem = SetupItemChange;

/**
 * What the four parts have in common and all that a section relies on. Fields of one part alone,
 * such as a category's colour, are read by the callbacks.
 */
type Item = { id: string; include: boolean; why: string };

type Changing = {
  /** Missing once the set-up is approved. */
  onChange: ((change: ChangeItem) => void) | undefined;
  /** The item whose change is on the way. */
  changing: string | null;
};

/**
 * Lays out the four parts of a setup as sections of one shape. Each hands over its items, a way to
 * name them and a function that draws what is particular to them, while `changing` passes the same
 * `onChange` and busy id to all four. The settings are a single object or missing, so they are
 * wrapped as a list of one or none, and when they are missing their section is not shown.
 */
export function SetupParts({ content, ...changing }: { content: SetupContent } & Changing) {
  const { varnoCategories, varnoRules, savedReplies, varno } = content;
  // Serves as heading and as the name of the single item below it. Within a button's label
  // `spokenAs` replaces it with a form that starts in lower case.
  const sharing = translate('Sharing, signature and automatic reply');
  return (
    <div>
      <SetupPartSection
        part="varnoCategories"
        title={translate('Ticket categories')}
        lead={translate('The kinds of email you get, so tickets are easy to sort.')}
        items={varnoCategories}
        nameOf={({ name }) => name}
        {...changing}
      >
        {({ color }) => <p>{translate('Colour: {color}', { color })}</p>}
      </SetupPartSection>
      <SetupPartSection
        part="varnoRules"
        title={translate('Sorting rules')}
        lead={translate('Checked in order on every new email ticket.')}
        items={varnoRules}
        nameOf={({ name }) => name}
        {...changing}
      >
        {(rule) => <p>{ruleSentence(rule)}</p>}
      </SetupPartSection>
      <SetupPartSection
        part="savedReplies"
        title={translate('Saved replies')}
        lead={translate('Answers your team sends again and again, ready to use.')}
        items={savedReplies}
        nameOf={({ name }) => name}
        {...changing}
      >
        {(reply) => (
          <Fold title={translate('Read it')}>
            <Lines text={reply.text} />
          </Fold>
        )}
      </SetupPartSection>
      <SetupPartSection
        part="varno"
        title={sharing}
        lead={translate('Only used where nothing is set yet.')}
        items={varno ? [varno] : []}
        nameOf={() => sharing}
        spokenAs={translate('sharing, signature and automatic reply')}
        {...changing}
      >
        {(settings) => <SettingsList settings={settings} />}
      </SetupPartSection>
    </div>
  );
}

/**
 * `One` ties `items`, `nameOf` and `children` to the same part, so that the callbacks of the rules
 * get a rule and not a bare `Item`.
 */
type SetupPartSectionProps<One extends Item> = Changing & {
  part: SetupPart;
  title: string;
  lead: string;
  items: readonly One[];
  nameOf: (item: One) => string;
  /** Its name within a button's. */
  spokenAs?: string;
  /**
   * Draws what stands between an item's name and its reason.
   */
  children: (item: One) => ReactNode;
};

/**
 * One foldable list of suggestions. A press hands over the part, the item's id and the opposite of
 * its present `include`; nothing is switched here, so the row changes once new `content` comes
 * down. Without `onChange` the buttons are gone and the list can just be read. Of the four parts,
 * the categories alone ask to start open.
 */
function SetupPartSection<One extends Item>({
  part,
  title,
  lead,
  items,
  nameOf,
  spokenAs,
  onChange,
  changing,
  children,
}: SetupPartSectionProps<One>) {
  // A part without suggestions shows no heading either.
  if (items.length === 0) return null;
  // With five items and one left out the heading says “4 of 5 kept”; with none left out it says
  // just “5”.
  const kept = items.filter(({ include }) => include).length;
  return (
    <Fold
      startsOpen={part === 'varnoCategories'}
      title={
        <span>
          {title}{' '}
          <span className={text.muted}>
            {kept === items.length ? kept : `${kept} ${inEnglish('of')} ${items.length} ${inEnglish('kept')}`}
          </span>
        </span>
      }
    >
      <p className={classes(text.small, text.muted)}>{lead}</p>
      <ul className={style.items}>
        {items.map((item) => {
          const { id, include, why } = item;
          const name = nameOf(item);
          // The label names the item, because a column of buttons that all say “Leave out” could
          // not be told apart by ear.
          const called = { name: spokenAs ?? name };
          // An item left out stays in the list, so that it can be kept again, but its reason is
          // not shown meanwhile. The mark is there twice: as hidden text for screen readers and as
          // a badge with aria-hidden, so that it is not read out a second time. The busy state is
          // matched by id, so the buttons of other items stay as they are.
          return (
            <li key={id} className={include ? undefined : style.left}>
              <div>
                <p>
                  <b dir="auto">{name}</b>{' '}
                  {!include && (
                    <>
                      <span className={text.hidden}>{translate('(left out)')}</span>
                      <span aria-hidden="true">
                        <Badge tone="sky">{translate('Left out')}</Badge>
                      </span>
                    </>
                  )}
                </p>
                {children(item)}
                {include && why && (
                  <Fold title={translate('Why')}>
                    <p dir="auto">{why}</p>
                  </Fold>
                )}
              </div>
              {onChange && (
                <Button
                  variant="secondary"
                  size="sm"
                  busy={changing === id}
                  aria-label={
                    include ? translate('Leave out {name}', called) : translate('Keep {name}', called)
                  }
                  onClick={() => onChange({ part, id, include: !include })}
                >
                  {include ? translate('Leave out') : translate('Keep')}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
    </Fold>
  );
}

/**
 * The callback hands each part back undecorated. With `dir` on auto the text's own letters decide
 * its direction, whatever the language of the page.
 */
const Lines = ({ text: written }: { text: string }) => (
  <p dir="auto" className={style.lines}>
    {inBlocks(written, (part) => part)}
  </p>
);

/**
 * Shows the settings that have a value: an empty text, missing hours or sharing that is off gets
 * no row. The out-of-hours reply is nested in the ordinary one, so it appears only where both are
 * there. Signature and replies are shown as written, not translated, since they are the words that
 * would be used.
 */
function SettingsList({ settings }: { settings: SetupSettings }) {
  const { shareEvenly, signature, hours, acknowledgement, acknowledgementOutOfHours } = settings;
  return (
    <ul className={style.settings}>
      {shareEvenly && <li>{translate('Share new tickets evenly across everyone who works tickets')}</li>}
      {signature && (
        <li>
          {translate('Signature for mailboxes that have none:')}
          <Lines text={signature} />
        </li>
      )}
      {hours && <li>{translate('Vavado hours: {hours}', { hours: hoursText(hours) })}</li>}
      {acknowledgement && (
        <li>
          {translate(
            '“We got your email” reply, sent at once to each new conversation in mailboxes that have none:',
          )}
          <Fold title={translate('Read it')}>
            <Lines text={acknowledgement} />
            {acknowledgementOutOfHours && (
              <>
                <p>{translate('Outside vavado hours:')}</p>
                <Lines text={acknowledgementOutOfHours} />
              </>
            )}
          </Fold>
        </li>
      )}
    </ul>
  );
}
