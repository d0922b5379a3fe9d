/*
 * Lets somebody search share targets and toggle them, as rows or as a strip of faces. The parent
 * owns the chosen keys; only the typed words are state here. Rows, faces and the Enter key all go
 * through `choiceOf`, so the limit on further targets holds for each of these ways. Without words
 * the sections appear, and one conversation can stand in several of them; with words a single list
 * of matches takes their place.
 */
import { Check, NotebookPen } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import type { Conversation, SpeedDialPerson } from '#shared/records/chat.ts';
import { ConversationIcon } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { PersonAvatar } from '#web/foundation/people.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { translate } from '#web/foundation/words.ts';
import style from './share-target-picker.module.css';
import { personKey, type ShareTarget, shareTargetMatches } from './share-targets.ts';
import { firstName } from './speed-dial.ts';

type ShareTargetPickerProps = {
  /**
   * Their order is kept as given: "Recent" takes the first conversations and Enter the first
   * match, so conversations have to arrive newest first.
   */
  targets: readonly ShareTarget[];
  /** Keys of targets. */
  chosen: readonly string[];
  /**
   * Gets the key both for adding and for removing; no flag tells which of the two is meant.
   */
  onToggle: (key: string) => void;
  /** No further one can be chosen. */
  isFull: boolean;
  disabled?: boolean;
  suggested: readonly SpeedDialPerson[];
  /** Of its sections, below whatever heads the place. */
  heading?: 'h2' | 'h3';
  autoFocus?: boolean;
};

type Choice = { isChosen: boolean; disabled: boolean; onToggle: () => void };

/**
 * The same conversations appear again under "All conversations".
 */
const MOST_RECENT = 3;

export function ShareTargetPicker(props: ShareTargetPickerProps) {
  const { targets, chosen, onToggle, isFull, disabled = false, suggested, heading = 'h3', autoFocus } = props;
  const [typed, setTyped] = useState('');
  // `shareTargetMatches` puts only the names in lower case, so the words have to arrive that way.
  // Blanks alone become an empty string, which keeps the sections in view; as a search it would
  // match every target.
  const words = typed.trim().toLowerCase();
  const choiceOf = ({ key }: ShareTarget): Choice => {
    const isChosen = chosen.includes(key);
    // Once the choice is full, targets not yet chosen are blocked, but chosen ones stay enabled so
    // that one can be taken out to make room.
    return { isChosen, disabled: disabled || (isFull && !isChosen), onToggle: () => onToggle(key) };
  };
  const matching = words ? targets.filter((target) => shareTargetMatches(target, words)) : [];
  /** Enter takes the first one that matches; the next one can be typed at once. */
  function takeFirst(event: KeyboardEvent) {
    const [first] = matching;
    // While an input method is composing, Enter confirms its suggestion and must not choose
    // anybody. Without words the key keeps its usual effect.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !words) return;
    // Nor does a mistyped name send to those who are chosen already.
    event.preventDefault();
    // The typed words stay when nothing matches or the first match is blocked, so they can be
    // corrected.
    if (!first || choiceOf(first).disabled) return;
    // `onToggle` works both ways, so without this check Enter would remove a target that is chosen
    // already. The field is emptied in either case.
    if (!chosen.includes(first.key)) onToggle(first.key);
    setTyped('');
  }
  const rows = (some: readonly ShareTarget[]) =>
    some.map((target) => <TargetRow key={target.key} target={target} {...choiceOf(target)} />);
  const conversations = targets.filter(({ kind }) => kind === 'conversation');
  // A suggested person can stand among the targets under the id of a conversation or, before there
  // is one, under a key like `person:cleo`. Both are tried, and whoever has neither gets no face,
  // as there would be nothing to toggle.
  const faces = suggested.flatMap((person) => {
    const keys = [person.conversationId, personKey(person.membershipId)];
    const target = targets.find(({ key }) => keys.includes(key));
    return target ? { person, target } : [];
  });
  return (
    <div className={style.picker}>
      <input
        type="search"
        className={fields.control}
        aria-label={translate('Search conversations and people')}
        placeholder={translate('Search conversations and people')}
        autoComplete="off"
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever opens it is about to say to whom
        autoFocus={autoFocus}
        value={typed}
        onKeyDown={takeFirst}
        onChange={({ target }) => setTyped(target.value)}
      />
      {words ? (
        <Section heading={heading} title={translate('Matching')}>
          {rows(matching)}
        </Section>
      ) : (
        <>
          {faces.length > 0 && (
            <Section heading={heading} title={translate('Suggested')} isRow>
              {faces.map(({ person, target }) => (
                <Face key={person.membershipId} person={person} {...choiceOf(target)} />
              ))}
            </Section>
          )}
          {rows(targets.filter(({ kind }) => kind === 'self'))}
          <Section heading={heading} title={translate('Recent')}>
            {rows(conversations.slice(0, MOST_RECENT))}
          </Section>
          <Section heading={heading} title={translate('All conversations')}>
            {rows(conversations)}
          </Section>
          <Section heading={heading} title={translate('People')}>
            {rows(targets.filter(({ kind }) => kind === 'person'))}
          </Section>
        </>
      )}
      {words && matching.length === 0 && (
        <p role="status" className={text.muted}>
          {translate('Nothing matches.')}
        </p>
      )}
    </div>
  );
}

/** Nothing without rows. */
function Section({
  heading: Heading,
  title,
  isRow = false,
  children,
}: {
  heading: 'h2' | 'h3';
  title: string;
  isRow?: boolean;
  children: readonly ReactNode[];
}) {
  const id = useId();
  // Counts the entries of the array, so callers have to pass the mapped rows themselves; a
  // wrapping element would count as one and leave a heading over nothing.
  if (children.length === 0) return null;
  return (
    <section aria-labelledby={id}>
      <Heading id={id}>{title}</Heading>
      <div className={isRow ? style.faces : undefined}>{children}</div>
    </section>
  );
}

function TargetRow({ target, isChosen, disabled, onToggle }: Choice & { target: ShareTarget }) {
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={isChosen}
      disabled={disabled}
      className={classes(controls.rowButton, style.row)}
      onClick={onToggle}
    >
      <TargetPicture target={target} />
      <span className={style.lines}>
        <span dir="auto" className={text.clip} title={target.label}>
          {target.label}
        </span>
        <small>{aboutText(target)}</small>
      </span>
      {isChosen && <Check />}
    </button>
  );
}

function aboutText(target: ShareTarget): string {
  if (target.kind === 'person') return translate('Direct message');
  // Notes to self are a target of kind `self` until their conversation exists, and a conversation
  // with `self` set from then on. The latter can be of kind `direct`, so it has to be caught
  // before the check for "Direct message".
  if (target.kind === 'self' || target.conversation.self) return translate('Only you can see this');
  const { kind } = target.conversation;
  if (kind === 'direct') return translate('Direct message');
  return kind === 'channel' ? translate('Channel') : translate('Group');
}

/** Whom or what one would write to. */
export function TargetPicture({ target }: { target: ShareTarget }) {
  const person = target.kind === 'person' ? target.person : undefined;
  // Stays undefined for notes to self, channels and groups, which get an icon below in place of a
  // face.
  const other = target.kind === 'conversation' ? otherIn(target.conversation) : person;
  if (other) return <PersonAvatar membershipId={other.membershipId} name={other.name} size={36} />;
  return (
    <span className={style.icon}>
      {target.kind === 'conversation' && !target.conversation.self ? (
        <ConversationIcon conversation={target.conversation} />
      ) : (
        <NotebookPen />
      )}
    </span>
  );
}

function otherIn({ kind, self, title, members }: Conversation) {
  if (kind !== 'direct' || self) return undefined;
  // `members` can include the viewer, so the one named like the title goes first: with Ann and Ben
  // under the title "Ben" this finds Ben, where `members[0]` would be Ann. An empty list gives
  // undefined, and the icon is shown.
  return members.find(({ name }) => name === title) ?? members[0];
}

function Face({
  person: { membershipId, name },
  isChosen,
  disabled,
  onToggle,
}: Choice & { person: SpeedDialPerson }) {
  // Only the first name is visible, so `aria-label` and `title` carry the full one.
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={isChosen}
      aria-label={name}
      title={name}
      disabled={disabled}
      className={classes(style.face, isChosen && style.chosen)}
      onClick={onToggle}
    >
      <span>
        <PersonAvatar membershipId={membershipId} name={name} size={44} />
        {isChosen && <Check />}
      </span>
      <span dir="auto" className={text.clip}>
        {firstName(name)}
      </span>
    </button>
  );
}
