/*
 * Draws the presenter's list of people out of the session's store and the audience store. Invited
 * members and viewers in the room are two separate lists, joined by identity: memberIdentity turns
 * a membership id into the form that viewers carry. Whoever matches an invitation is shown in that
 * person's row, and the rest come under a heading of their own. Nothing is kept here: a press goes
 * to the session or its audience, and the rows follow what the stores say afterwards.
 */
import { Bell, Hand } from 'lucide-react';
import type { NamedPerson } from '#shared/records/people.ts';
import { memberIdentity } from '#shared/vocabulary/presentations.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import type { LiveViewer } from '../live/live-room.ts';
import { markPeopleInRoom } from '../live/meeting-chat.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';
import style from './audience.module.css';
import { roomIsBusy, useRoom } from './use-room.ts';

/** Who was invited, who is there, who wants to speak, and who wants the slides. */
export function PeopleBox({ session }: { session: PresenterSession }) {
  const { audience } = session;
  const invited = useStorePart(audience.store, ({ people }) => people);
  const viewers = useStorePart(audience.store, ({ viewers }) => viewers);
  const hands = useStorePart(audience.store, ({ hands }) => hands);
  // A raised hand sorts by its index in hands, and everybody else gets hands.length, which is
  // behind every index. With hands ['b', 'a'], b gets 0, a gets 1 and a viewer without a hand gets
  // 2. A viewer whose hand is set but who is not in hands gets -1 and so comes first.
  const placeOf = ({ identity, hand }: LiveViewer) => (hand ? hands.indexOf(identity) : hands.length);
  // A state without openMic counts as off, so the switch below is handed a real boolean from its
  // first render.
  const openMic = useStorePart(session.store, ({ state }) => state.openMic === true);
  const { hasLive, isLost } = useRoom(session);
  // Whoever is in comes first: for one in and other out the difference is 0 - 1 = -1. The sort is
  // stable, so within both groups the order of markPeopleInRoom stays, and toSorted leaves that
  // array itself untouched.
  const people = markPeopleInRoom(
    invited,
    viewers.map(({ identity }) => identity),
  ).toSorted((one, other) => Number(other.in) - Number(one.in));
  // Identities, in spite of the name. They keep an invited person who has joined from being listed
  // a second time among the others.
  const names = new Set(people.map(({ membershipId }) => memberIdentity(membershipId)));
  // In a hall of hundreds a hand is up where one sees it, and stays there when others follow.
  const others = viewers
    .filter(({ identity }) => !names.has(identity))
    .toSorted((one, other) => placeOf(one) - placeOf(other));
  // Taken from all viewers, not just from the others, so an invited person who wants the slides
  // stands in their own row and here as well.
  const asking = viewers.filter(({ wantsCopy }) => wantsCopy);
  return (
    <section aria-label={translate('People')} className={style.box}>
      <h3>{translate('People')}</h3>
      <p className={classes(text.muted, text.small)}>
        {translate('{inCount} of {invited} invited in · {handsUp} {handsWord}', {
          inCount: people.filter((person) => person.in).length,
          invited: people.length,
          handsUp: hands.length,
          handsWord: hands.length === 1 ? translate('hand') : translate('hands'),
        })}
      </p>
      {isLost && <p className={text.small}>{roomIsBusy()}</p>}
      {!hasLive && (
        <p className={text.small}>
          {translate("Live sharing isn't set up on this server, so who has joined can't be shown.")}
        </p>
      )}
      {people.length > 0 && (
        <ul aria-label={translate('Invited people')} className={style.people}>
          {people.map((person) => (
            <Invited
              key={person.membershipId}
              session={session}
              person={person}
              viewer={viewers.find(({ identity }) => identity === memberIdentity(person.membershipId))}
            />
          ))}
        </ul>
      )}
      {others.length > 0 && (
        <>
          <h4>{translate('Also here')}</h4>
          <ul aria-label={translate('Also here')} className={style.people}>
            {others.map((viewer) => (
              <li key={viewer.identity}>
                <Name>{viewer.name || translate('Guest')}</Name>
                <HandAndVoice session={session} viewer={viewer} />
              </li>
            ))}
          </ul>
        </>
      )}
      <label
        className={classes(controls.choice, style.switch)}
        title={hasLive ? undefined : translate("Live sound isn't set up on this server.")}
      >
        <Switch
          checked={openMic}
          disabled={!hasLive}
          onChange={({ target }) => session.openMic(target.checked)}
        />
        {translate('Anyone can unmute and speak')}
      </label>
      {asking.length > 0 && (
        <>
          <h4>{translate('Wants the marked-up slides')}</h4>
          <ul aria-label={translate('Wants the marked-up slides')} className={style.people}>
            {asking.map(({ identity, name }) => (
              <li key={identity}>
                <Name>{name || translate('Guest')}</Name>
                <Button variant="secondary" size="sm" onClick={() => audience.sendCopyTo(identity)}>
                  {translate('Send')}
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}

/**
 * The title keeps a name readable in full where it is cut short, and dir="auto" lets its own
 * letters decide the direction, whatever the language of the page.
 */
const Name = ({ children }: { children: string }) => (
  <span dir="auto" title={children} className={text.clip}>
    {children}
  </span>
);

/**
 * An undefined viewer means that the person is not in the room. That one value decides between
 * "In" and "Not in", and between the voice button and the bell.
 */
type InvitedProps = { session: PresenterSession; person: NamedPerson; viewer: LiveViewer | undefined };

function Invited({ session: { audience }, session, person, viewer }: InvitedProps) {
  const { membershipId, name } = person;
  // Each row asks only about its own membership id, so nudging one person leaves the bells of the
  // others as they are.
  const isNudged = useStorePart(audience.store, ({ nudged }) => nudged.has(membershipId));
  return (
    <li>
      <Name>{name}</Name>
      <small>{viewer ? translate('In') : translate('Not in')}</small>
      {viewer ? (
        <HandAndVoice session={session} viewer={viewer} />
      ) : (
        <IconButton
          size="sm"
          label={translate('Nudge {name}', { name })}
          title={translate('Send them a reminder to join')}
          icon={<Bell />}
          // It keeps the focus.
          aria-disabled={isNudged}
          className={style.nudge}
          onClick={() => void audience.nudge(person)}
        />
      )}
    </li>
  );
}

type HandAndVoiceProps = { session: PresenterSession; viewer: LiveViewer };

function HandAndVoice({ session, viewer: { identity, hand, canSpeak, micOn } }: HandAndVoiceProps) {
  // An open microphone counts as speaking even without canSpeak. The button asks for the opposite
  // of this value: with micOn or canSpeak set it sends false, under the label "Mute" or "Done",
  // and with neither it sends true under "Let speak". It stands out only for a raised hand that
  // has not been given the word yet.
  const speaks = micOn || canSpeak;
  return (
    <>
      {hand && (
        <span
          role="img"
          aria-label={translate('Hand raised')}
          title={translate('Hand raised')}
          className={style.hand}
        >
          <Hand />
        </span>
      )}
      <Button
        variant={hand && !speaks ? 'primary' : 'secondary'}
        size="sm"
        onClick={() => void session.audience.letSpeak(identity, !speaks)}
      >
        {micOn ? translate('Mute') : canSpeak ? translate('Done|button') : translate('Let speak')}
      </Button>
    </>
  );
}
