/*
 * Turns typed text into a list of addresses that the parent holds, while the unfinished text and
 * its error stay here. Enter, a comma, leaving the field, a suggestion and `finish` all lead to
 * `add`, which alone decides whether text becomes part of the list. Leaving takes a detour through
 * state and an effect, so that a button pressed at that moment keeps its place until it is
 * released. A form calls `finish` before it sends and must stop when that answers undefined.
 */
import { X } from 'lucide-react';
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import type { CrmClientEmail } from '#shared/records/addresses.ts';
import { EMAIL_LIMITS, isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import tones from '#web/foundation/look/tones.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { addAddresses, areAddresses, isOverLimit, overLimitText } from '../addresses/address-list.ts';
import style from '../addresses/addresses.module.css';
import { CrmAddresses } from '../addresses/crm-addresses.tsx';
import { useCustomerSuggestions, useSearched } from './queries.ts';

export type AddressListHandle = {
  /**
   * For the moment of sending: adds what still stands in the field and answers the whole list, or nothing when the
   * person has to look at it again.
   */
  finish: () => readonly string[] | undefined;
};

type AddressListFieldProps = {
  label: string;
  list: readonly string[];
  onChange: (list: readonly string[]) => void;
  /** Offers the organization's customers. */
  suggest?: boolean;
  /** Offers the addresses of clients in the CRM. */
  crmConnected?: boolean;
  hint?: ReactNode;
  /** The entries whose addresses were just ticked and added. */
  onCrmPicked?: (clients: CrmClientEmail[]) => void;
  optional?: boolean;
  autoFocus?: boolean;
  ref?: Ref<AddressListHandle>;
};

/** To, Cc or Bcc: what is typed becomes a list of checked addresses. */
export function AddressListField({
  label,
  list,
  onChange,
  suggest = false,
  crmConnected = false,
  hint = translate('Type an address, then press Enter or a comma. Up to {max}.', {
    max: EMAIL_LIMITS.recipients,
  }),
  onCrmPicked,
  optional,
  autoFocus,
  ref,
}: AddressListFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  const [error, setError] = useState<string>();
  // Set on leaving and reset by the effect below. The detour makes the adding run after a render,
  // with the text and list as a click in between has left them.
  const [hasLeft, setLeft] = useState(false);
  const searched = useSearched(typed);

  // Reads the newest `typed` and `list` without making them dependencies of the effect. Unfinished
  // text such as `half@` stays in the field and brings up no error, unlike with Enter.
  const takeWhatIsTyped = useEffectEvent(() => {
    setLeft(false);
    if (areAddresses(typed)) add(typed);
  });
  useEffect(() => {
    if (hasLeft) takeWhatIsTyped();
  }, [hasLeft]);

  /** Answers the new list, or nothing when the text could not be added. */
  function add(text: string): readonly string[] | undefined {
    // Builds on the `list` of this render, so several addresses have to come in one text; a second
    // call before the next render would start from the same list and lose the first.
    const added = addAddresses(list, text);
    setError(added.error);
    if (added.error !== undefined) return undefined;
    // An address that was there already adds nothing: the parent is not told, but the field is
    // still emptied.
    if (added.list.length > list.length) onChange(added.list);
    setTyped('');
    return added.list;
  }

  // Has no dependency list on purpose: the handle is made anew with each render, and `finish` so
  // sees the current text and list.
  useImperativeHandle(ref, () => ({
    finish: () => {
      // Uses what `add` returns, because the parent's new list arrives only with the next render.
      // An empty list is a valid answer and differs from undefined.
      const finished = typed.trim() === '' ? list : add(typed);
      if (finished && !isOverLimit(finished)) return finished;
      input.current?.focus();
      return undefined;
    },
  }));

  function onKeyDown(event: KeyboardEvent) {
    // While an input method composes a word, Enter confirms that word and must not add it.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' || event.key === ',') {
      // Also for an empty field: Enter would otherwise submit the form around it, and the comma
      // would be written into the text.
      event.preventDefault();
      if (typed.trim() !== '') add(typed);
    } else if (event.key === 'Backspace' && typed === '' && list.length > 0) {
      // Only for a field that is truly empty; a single space is text, and Backspace deletes that
      // first.
      onChange(list.slice(0, -1));
    }
  }

  return (
    <div className={style.addresses}>
      <TextField
        ref={input}
        {...{ label, hint, optional, autoFocus }}
        error={error ?? (isOverLimit(list) && overLimitText())}
        inputMode="email"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        value={typed}
        onChange={({ target }) => {
          setTyped(target.value);
          setError(undefined);
        }}
        onKeyDown={onKeyDown}
        onBlur={() => whenReleased(() => setLeft(true))}
      />
      {list.length > 0 && (
        <div className={style.chips}>
          {list.map((address) => (
            <button
              key={address}
              type="button"
              aria-label={translate('Remove {address}', { address })}
              className={classes(controls.chip, style.chip, isNoReplyAddress(address) && tones.warn)}
              onClick={() => {
                onChange(list.filter((other) => other !== address));
                // The button that was pressed disappears with its address, and the focus would be
                // lost with it.
                input.current?.focus();
              }}
            >
              <bdi>{address}</bdi>
              <X />
            </button>
          ))}
        </div>
      )}
      {suggest && <Customers {...{ list, searched }} onPick={add} />}
      {crmConnected && <CrmAddresses {...{ list, searched, add }} onPicked={onCrmPicked} />}
    </div>
  );
}

/** A list that grows while somebody presses a button below it would move the button away before it is released. */
function whenReleased(act: () => void): void {
  // The browser sends `mouseup` before `click`, so the timeout lets the click do its work first.
  // When the field is left by the Tab key nothing is pressed, and `act` runs at once.
  if (document.querySelector(':active')) addEventListener('mouseup', () => setTimeout(act), { once: true });
  else act();
}

const MOST_SUGGESTIONS = 5;

function Customers({ list, searched, onPick }: SuggestionsProps & { onPick: (address: string) => void }) {
  const { data = [] } = useCustomerSuggestions(searched, true);
  // Filtered before it is cut to length, so that addresses already in the list take no places: of
  // seven found with one in the list, six are left and five are shown.
  const offered = data.filter(({ email }) => !list.includes(email.toLowerCase()));
  if (offered.length === 0) return null;
  return (
    <div className={style.chips}>
      {offered.slice(0, MOST_SUGGESTIONS).map(({ name, email }) => (
        <Button key={email} variant="secondary" size="sm" {...keepFocusProps} onClick={() => onPick(email)}>
          <bdi>{name ? `${name}, ${email}` : email}</bdi>
        </Button>
      ))}
    </div>
  );
}
type SuggestionsProps = { list: readonly string[]; searched: string };
