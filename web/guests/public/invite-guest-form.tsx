/*
 * Collects an address, some channels and how much of the past may be read, and sends them as one
 * invitation. The three values live in an unsent form that outlasts the component, so that closing
 * it loses nothing. Suggestions fill in the address, and the list of open channels both feeds the
 * choice and weeds out channels that have gone. After a successful send the form is cleared and
 * the caller told, unless it was changed in the meantime.
 */
import { useMutation } from '@tanstack/react-query';
import { Mail, X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import { useChannels } from '#web/chat/public/queries.ts';
import { ConversationIcon } from '#web/foundation/chat-sidebar.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useCrmLink } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { BegunEarlier, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { GuestHistoryChoice } from '../invite/guest-history-choice.tsx';
import { GuestSuggestions } from '../invite/guest-suggestions.tsx';
import style from '../invite/guests.module.css';
import { isGuestEmail } from './guest-email.ts';
import { inviteGuest } from './queries.ts';

/**
 * What is kept between openings. The text in the channel search and whether a suggestion was taken
 * are not part of it.
 */
type GuestForm = { email: string; channelIds: readonly string[]; history: MemberHistory };

type InviteGuestFormProps = {
  id: string;
  /** The channel that is chosen at first. */
  channelId?: string;
  /**
   * Not called when the form was changed while the invitation was on its way, so the caller must
   * not count on it after every send.
   */
  onSent: () => void;
};

/** Invites somebody from outside the company to channels. */
export function InviteGuestForm({ id, channelId, onSent }: InviteGuestFormProps) {
  const toast = useToast();
  // The key holds the channel, so what was begun in one channel does not turn up in the form of
  // another. The defaults apply where nothing was kept; then the given channel is ticked, or none.
  const { form, change, clear, store, wasWritten } = useUnsentForm<GuestForm>(
    `invite-guest.${channelId ?? ''}`,
    { email: '', channelIds: channelId === undefined ? [] : [channelId], history: 'from_now' },
  );
  // `channelIds` is left out on purpose: the kept ones must pass the filter below before use.
  const { email, history } = form;
  // `channels` is undefined until the list has loaded. All kept ids stand until then, or the
  // channel chosen at first would drop out on the first render.
  const { channels } = useOpenChannels();
  // One that was chosen earlier may be gone, and stands in no list to be unticked.
  const channelIds = form.channelIds.filter(
    (id) => !channels || channels.some((channel) => channel.id === id),
  );
  /** A suggestion was taken, and nothing typed since. */
  const [isPicked, setPicked] = useState(false);
  const hasCrm = useCrmLink().data?.status === 'connected';
  // Counts the filtered ids. If the only channel chosen is gone, the button stays disabled until
  // another is ticked.
  const canSend = isGuestEmail(email) && channelIds.length > 0;
  const inviting = useMutation({
    mutationFn: () => inviteGuest({ email: email.trim(), channelIds, history }),
    onMutate: store.get,
    // The third argument is what `onMutate` returned, the form as it was when sent. It is compared
    // by identity with the present one: if somebody has typed the next address meanwhile, the
    // toast still appears, but the form is neither cleared nor closed.
    onSuccess: ({ email: address, note }, _, submitted) => {
      toast(note ? translateSaid(note) : translate('Invitation sent to {email}', { email: address }));
      // The next address may stand there already.
      if (store.get() !== submitted) return;
      clear();
      onSent();
    },
  });
  // Checks for a send under way by itself, since a form can be submitted without a click on the
  // button, and a second submit would invite twice.
  function submit(event: FormEvent) {
    event.preventDefault();
    if (canSend && !inviting.isPending) inviting.mutate();
  }
  return (
    <form
      id={id}
      aria-label={translate('Invite a guest')}
      className={style.form}
      noValidate
      onSubmit={submit}
    >
      <p>
        {translate(
          'A guest sees only the channels you choose here: no other channel, no tickets, no one else on the team.',
        )}{' '}
        {translate('They get an email with a link and sign in with a Halvo Account.')}
      </p>
      {wasWritten && <BegunEarlier onAfresh={clear} />}
      <ErrorNotice error={inviting.error} />
      <div>
        <TextField
          label={translate('Their email address')}
          hint={
            hasCrm && translate('Type their address, or a client’s name or email to find them in Halvo CRM.')
          }
          type={hasCrm ? 'text' : 'email'}
          inputMode="email"
          required
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          value={email}
          onChange={({ target }) => {
            // The address is no longer the one picked, so the suggestions come back.
            change({ email: target.value });
            setPicked(false);
          }}
        />
        {!isPicked && (
          <GuestSuggestions
            typed={email}
            hasCrm={hasCrm}
            onPick={(address) => {
              // Takes the suggestions away. Otherwise they would go on searching, now for the
              // address that was just taken.
              change({ email: address });
              setPicked(true);
            }}
          />
        )}
      </div>
      <ChannelChoice chosen={channelIds} onChange={(chosen) => change({ channelIds: chosen })} />
      <GuestHistoryChoice value={history} onChange={(next) => change({ history: next })} />
      <div>
        <Button type="submit" icon={<Mail />} busy={inviting.isPending} disabled={!canSend}>
          {translate('Send invitation')}
        </Button>
      </div>
    </form>
  );
}

/**
 * The form and the choice of channels both go by this, so they agree on what is open. A channel
 * archived since it was chosen counts as gone, just like a deleted one.
 */
function useOpenChannels() {
  const { data, error } = useChannels();
  return { channels: data?.filter(({ kind, archived }) => kind === 'channel' && !archived), error };
}

/** Fewer channels are found without a search. */
const SEARCH_AFTER = 6;

/**
 * `onChange` gets the whole new list. As `chosen` comes in already filtered, the first change also
 * removes ids of gone channels from the kept form.
 */
type ChannelChoiceProps = { chosen: readonly string[]; onChange: (chosen: readonly string[]) => void };

function ChannelChoice({ chosen, onChange }: ChannelChoiceProps) {
  const { channels, error } = useOpenChannels();
  // Narrows only the rows. Enter is held back in the search box, because it stands inside the form
  // and would send the invitation.
  const [typed, setTyped] = useState('');
  // Six channels show no search, seven do. With it come the chips of the chosen ones, which stay
  // in sight and can be taken off even when the search hides their rows.
  const isLong = channels !== undefined && channels.length > SEARCH_AFTER;
  // Case and outer spaces do not matter: " TEA " finds tea. An empty search matches every title,
  // so all rows show at first.
  const found = channels?.filter(({ title }) => title.toLowerCase().includes(typed.trim().toLowerCase()));
  // Serves the rows and the chips alike. A new id goes to the end, and the others keep their
  // order.
  const toggle = (id: string) =>
    onChange(chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id]);
  return (
    <fieldset className={fields.field}>
      <legend className={fields.counted}>
        {translate('Channels they can see')}
        <span role="status">{translate('{n} chosen', { n: chosen.length })}</span>
      </legend>
      {error ? <ErrorNotice error={error} /> : !channels && <Loading />}
      {channels?.length === 0 && <p>{translate('Make a channel for them first.')}</p>}
      {isLong && (
        <>
          <div className={style.taken}>
            {channels
              .filter(({ id }) => chosen.includes(id))
              .map(({ id, title }) => (
                <button
                  key={id}
                  type="button"
                  className={controls.chip}
                  aria-label={translate('Take off {title}', { title })}
                  onClick={() => toggle(id)}
                >
                  #{title}
                  <X />
                </button>
              ))}
          </div>
          <input
            type="search"
            className={fields.control}
            aria-label={translate('Find a channel')}
            placeholder={translate('Find a channel')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
          />
        </>
      )}
      <div className={classes(controls.choices, style.channels)}>
        {found?.map((channel) => (
          <ChannelRow
            key={channel.id}
            channel={channel}
            isChosen={chosen.includes(channel.id)}
            onToggle={() => toggle(channel.id)}
          />
        ))}
      </div>
      {found?.length === 0 && typed && <p className={fields.hint}>{translate('No channel called that.')}</p>}
    </fieldset>
  );
}

type ChannelRowProps = { channel: Conversation; isChosen: boolean; onToggle: () => void };

/**
 * The checkbox sits inside its label, so a click anywhere on the row toggles it. The count of
 * guests appears only from one upwards.
 */
const ChannelRow = ({ channel, isChosen, onToggle }: ChannelRowProps) => (
  <label className={controls.choice}>
    <input type="checkbox" checked={isChosen} onChange={onToggle} />
    <ConversationIcon conversation={channel} />
    <span className={text.clip}>{channel.title}</span>
    {channel.guests > 0 && (
      <small>
        {channel.guests === 1
          ? translate('1 guest already')
          : translate('{n} guests already', { n: channel.guests })}
      </small>
    )}
  </label>
);
