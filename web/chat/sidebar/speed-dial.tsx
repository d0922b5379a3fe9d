/*
 * Renders a row of people to write to, each with a menu for pinning, and a last button to pin
 * somebody else while there is room. The faces and that button share one pin function, which
 * checks the limit before it sends anything. A press on a face opens the conversation that is
 * known or asks for a direct one first, then navigates. A face answers a press and opens its menu
 * in different ways, so its button overrides the menu's own click.
 */
import { Pin, PinOff, Plus } from 'lucide-react';
import { useId } from 'react';
import type { SpeedDialPerson } from '#shared/records/chat.ts';
import { MOST_PINNED_PEOPLE } from '#shared/vocabulary/chat.ts';
import { askNavigate } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { Menu, type MenuTrigger } from '#web/foundation/ui/menu.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { useLongPress } from '#web/foundation/ui/use-long-press.ts';
import { translate } from '#web/foundation/words.ts';
import { openDirect } from '../channels/queries.ts';
import { firstName, useSpeedDialPeople } from '../public/speed-dial.ts';
import { menuItems } from '../rows/menu-items.tsx';
import { pinPerson } from './queries.ts';
import style from './speed-dial.module.css';

type SpeedDialProps = { compact?: boolean };
type Pinning = { membershipId: string; pinned: boolean };

/** A row of faces: one press, and one writes to them. */
export function SpeedDial({ compact = false }: SpeedDialProps) {
  const headingId = useId();
  const { data: people, isPending } = useSpeedDialPeople();
  // Called before the early returns, as hooks must be, hence the empty list while nobody is
  // loaded.
  const pin = usePin(people ?? []);
  // What stands below must not move when the faces come.
  if (isPending) return <div className={classes(style.dial, compact && style.compact, style.waiting)} />;
  // No longer pending and still no people, as after a failed load: the row is left out.
  if (!people) return null;
  // Counts towards the limit and tells the pin button whom to leave out; suggestions do neither.
  const pinned = people.filter((person) => person.pinned);
  return (
    <section
      tabIndex={-1}
      aria-labelledby={headingId}
      className={classes(style.dial, compact && style.compact)}
    >
      <h2 id={headingId} className={compact ? undefined : text.hidden}>
        {translate('Speed dial')}
      </h2>
      <div ref={scrollByWheel} className={style.faces}>
        {people.map((person) => (
          <Face key={person.membershipId} person={person} size={compact ? 34 : 44} onPin={pin} />
        ))}
        {pinned.length < MOST_PINNED_PEOPLE && (
          <PinSomeone pinned={pinned.map(({ membershipId }) => membershipId)} onPin={pin} />
        )}
      </div>
    </section>
  );
}

/** A mouse has no other way to the last faces. At the end of the row, the wheel moves what is around it again. */
function scrollByWheel(row: HTMLElement | null): (() => void) | undefined {
  // Used as a ref callback: React calls it with the element and, later, the function it returned.
  // As it stands outside the component, it stays the same between renders and the listener is not
  // put on again each time.
  if (!row) return undefined;
  const scroll = (event: WheelEvent) => {
    // A sideways wheel already scrolls the row, and with Ctrl held the wheel zooms; both are left
    // to the browser.
    if (event.deltaX !== 0 || event.ctrlKey) return;
    const before = row.scrollLeft;
    // In a row from right to left, scrollLeft starts at 0 and goes negative. Turning the wheel
    // down by 100 must therefore add -100 there, and +100 in the other direction.
    row.scrollLeft += getComputedStyle(row).direction === 'rtl' ? -event.deltaY : event.deltaY;
    // The browser clamps scrollLeft, so an unchanged value means that the row is at its end. The
    // event then goes on and scrolls the page.
    if (row.scrollLeft !== before) event.preventDefault();
  };
  // A passive listener may not call preventDefault, and the page would scroll along with the row.
  row.addEventListener('wheel', scroll, { passive: false });
  return () => row.removeEventListener('wheel', scroll);
}

/**
 * Gives back one function for pinning and unpinning, with a toast for the outcome.
 */
function usePin(people: readonly SpeedDialPerson[]): (pinning: Pinning) => void {
  const toast = useToast();
  const { mutate } = useAction(
    ({ membershipId, pinned }: Pinning) => pinPerson(membershipId, pinned),
    (_, { pinned }) => toast(pinned ? translate('Pinned to your speed dial') : translate('Unpinned')),
  );
  return (pinning) => {
    // Counted from the people of the latest render.
    const isFull = people.filter(({ pinned }) => pinned).length >= MOST_PINNED_PEOPLE;
    // Unpinning passes even when the row is full, since that is how room is made. Only one more
    // pin on a full row is stopped, with a toast and no request.
    if (!pinning.pinned || !isFull) mutate(pinning);
    else {
      toast(
        translate('Up to {n} people can be pinned. Unpin someone first.', { n: MOST_PINNED_PEOPLE }),
        'error',
      );
    }
  };
}

type FaceProps = { person: SpeedDialPerson; size: number; onPin: (pinning: Pinning) => void };

function Face({ person, size, onPin }: FaceProps) {
  const { membershipId, name, pinned, conversationId } = person;
  const open = useAction(async () => {
    // Noted before the wait for openDirect. If the person has gone elsewhere by the time the
    // answer comes, they are not pulled into the chat.
    const isStillHere = notePlace();
    // A known conversation needs no request; otherwise openDirect supplies the id.
    const id = conversationId ?? (await openDirect([membershipId])).id;
    if (isStillHere()) askNavigate(`/app/chat/${id}`);
  });
  const short = firstName(name);
  return (
    <Menu
      align="left"
      trigger={(menu) => (
        <FaceButton
          {...{ person, size, menu }}
          isBusy={open.isPending}
          onOpen={() => !open.isPending && open.mutate()}
        />
      )}
      items={(close) =>
        menuItems(close)(
          pinned ? <PinOff /> : <Pin />,
          pinned ? translate('Unpin {name}', { name: short }) : translate('Pin {name}', { name: short }),
          () => onPin({ membershipId, pinned: !pinned }),
        )
      }
    />
  );
}

/**
 * How long a finger must rest on a face, in milliseconds, before the menu opens.
 */
const HOLD_MS = 450;

type FaceButtonProps = Pick<FaceProps, 'person' | 'size'> & {
  /**
   * The attributes and click handler that Menu gives its trigger.
   */
  menu: MenuTrigger;
  isBusy: boolean;
  onOpen: () => void;
};

/** A finger held on it opens the menu; so do the mouse's other button and the keys for it. */
function FaceButton({ person, size, menu, isBusy, onOpen }: FaceButtonProps) {
  const { membershipId, name, pinned } = person;
  const openMenu = () => {
    // Does nothing while the menu is open, so that a second event from the same hold does not
    // press the trigger again.
    if (!menu['aria-expanded']) menu.onClick();
  };
  // Its handlers are spread after the menu's, and the button's own onClick comes last. That order
  // makes a plain press open the conversation and not the menu.
  const hold = useLongPress(openMenu, {
    ms: HOLD_MS,
    // A mouse button held down does not count; the mouse has its other button for the menu.
    accepts: ({ pointerType }) => pointerType !== 'mouse',
  });
  return (
    <button
      type="button"
      {...menu}
      {...hold}
      aria-label={
        pinned ? translate('Message {name}, pinned', { name }) : translate('Message {name}', { name })
      }
      title={name}
      aria-busy={isBusy || undefined}
      className={style.face}
      onClick={onOpen}
      onContextMenu={(event) => {
        // The button's onContextMenu replaces the one spread from hold, so that one is called by
        // hand. If it has prevented the event, there is nothing more to do here.
        hold.onContextMenu(event);
        if (event.defaultPrevented) return;
        // Keeps the browser's own menu from opening over this one.
        event.preventDefault();
        openMenu();
      }}
    >
      <span className={style.picture}>
        <PersonAvatar membershipId={membershipId} name={name} size={size} />
        {pinned && <Pin />}
      </span>
      <span dir="auto">{firstName(name)}</span>
    </button>
  );
}

type PinSomeoneProps = { pinned: readonly string[]; onPin: (pinning: Pinning) => void };

function PinSomeone({ pinned, onPin }: PinSomeoneProps) {
  const ownId = useMe().me.membership?.id;
  const { data: team = [] } = usePeople();
  // Leaves out the person themselves and whoever is pinned already. Somebody who is only suggested
  // still appears.
  const others = team.filter(({ membershipId: id }) => id !== ownId && !pinned.includes(id));
  return (
    <Menu
      align="left"
      trigger={(menu) => (
        <button
          type="button"
          {...menu}
          aria-label={translate('Pin someone to your speed dial')}
          title={translate('Pin someone to your speed dial')}
          className={style.face}
        >
          <span className={classes(style.picture, style.plus)}>
            <Plus />
          </span>
          {translate('Pin')}
        </button>
      )}
      items={(close) => {
        // Each entry is wrapped in a span that carries the key; its role of none keeps the wrapper
        // out of the menu's structure for screen readers.
        const item = menuItems(close);
        return others.length === 0 ? (
          <p>{translate('Everyone is pinned already.')}</p>
        ) : (
          others.map(({ membershipId, name }) => (
            <span key={membershipId} role="none">
              {item(<PersonAvatar membershipId={membershipId} name={name} size={24} />, name, () =>
                onPin({ membershipId, pinned: true }),
              )}
            </span>
          ))
        );
      }}
    />
  );
}
