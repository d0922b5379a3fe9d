/** What one decides about a channel, when it is made and later. */
import { Hash, Lock } from 'lucide-react';
import { channelSlug } from '#shared/vocabulary/chat.ts';
import { RadioChoices, TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * The parent keeps the value, and onChange hands it the raw text, not the slug. Placeholder and
 * autoFocus go on to the text field as they are.
 */
type NameFieldProps = {
  value: string;
  onChange: (name: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
};

/** Tells, while somebody types, what the name will be. */
export function ChannelNameField({ value, onChange, ...field }: NameFieldProps) {
  // Used for the hint alone. Typing 'Green Tea' announces #green-tea, but the field keeps the
  // capitals and the space, so nothing shifts under the cursor. With an empty slug the hint gives
  // only the rule for names.
  const slug = channelSlug(value);
  return (
    <TextField
      {...field}
      label={translate('Name')}
      hint={
        slug
          ? translate('It will be #{slug}. Lower-case letters, numbers and dashes.', { slug })
          : translate('Lower-case letters, numbers and dashes.')
      }
      maxLength={80}
      autoComplete="off"
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

type VisibilityChoiceProps = { isPrivate: boolean; onChange: (isPrivate: boolean) => void };

/**
 * Translates between the boolean its parents keep and the string values of the radio buttons: true
 * becomes 'private', false 'open', and only 'private' turns back into true. It holds no state, so
 * a choice shows once the parent passes it back.
 */
export function VisibilityChoice({ isPrivate, onChange }: VisibilityChoiceProps) {
  return (
    <RadioChoices
      legend={translate('Who can find it')}
      name="visibility"
      value={isPrivate ? 'private' : 'open'}
      onChange={(choice) => onChange(choice === 'private')}
      options={[
        {
          value: 'open',
          icon: <Hash />,
          label: (
            <>
              {translate('Open|channel')}
              <small>{translate('Anyone on the team can find, read and join it.')}</small>
            </>
          ),
        },
        {
          value: 'private',
          icon: <Lock />,
          label: (
            <>
              {translate('Private')}
              <small>{translate('Only people added to it can see it.')}</small>
            </>
          ),
        },
      ]}
    />
  );
}
