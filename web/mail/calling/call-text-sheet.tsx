/*
 * Takes requests to call or text a number and either opens the remembered app at once or shows a
 * sheet to choose from. `take` is registered with the openers on mounting and decides between the
 * two. The sheet has two views, `WaysToReach` for links and copying and `OwnApps` for apps on the
 * phone, and both share one tick for remembering. `openApp` hands over to a phone app and, if that
 * fails, brings the sheet back at the list of apps.
 */
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { ContactKind } from '#web/foundation/contact/calling-apps.ts';
import { phoneActions, telNumber } from '#web/foundation/contact/calling-apps.ts';
import { getPreferredApp, setPreferredApp } from '#web/foundation/contact/choices.ts';
import type { PhoneApp } from '#web/foundation/host/phone-host.ts';
import { isNativeApp, nativeHost } from '#web/foundation/host.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { setContactChooser } from '#web/foundation/openers.ts';
import { Modal } from '#web/foundation/ui/modal.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './call-text-sheet.module.css';
import { KIND_WORDS } from './calling-words.ts';
import { OwnApps } from './own-apps.tsx';
import { WaysToReach } from './ways-to-reach.tsx';

export type ContactRequest = { kind: ContactKind; tel: string; label: string };

/** Asks how to call or text a number, unless the person has chosen for good on this device. */
export function CallTextSheet() {
  // Null means that the sheet is closed.
  const [request, setRequest] = useState<ContactRequest | null>(null);
  const [showsOwnApps, setShowsOwnApps] = useState(false);
  const [isForGood, setForGood] = useState(false);
  const toast = useToast();
  const headingId = useId();

  // The tick is left alone here, since `open` clears it before the sheet is seen again.
  function close() {
    setRequest(null);
    setShowsOwnApps(false);
  }
  // `OwnApps` searches when the request object changes, so a copy starts a new search even for the
  // same number.
  function open(asked: ContactRequest, atOwnApps = false) {
    // Anew, so that the apps are looked for again.
    setRequest({ ...asked });
    setShowsOwnApps(atOwnApps);
    // A tick meant for an app that failed must not carry over to the next choice.
    setForGood(false);
  }
  /** `remembers`: the choice holds from now on. */
  async function openApp(asked: ContactRequest, app: PhoneApp, remembers: boolean) {
    const { kind, tel } = asked;
    // Apps there may open without the number.
    const isCopied = nativeHost?.platform === 'ios' && (await copy(telNumber(tel)));
    // A rejection counts as not opened, and so does a host without `texting`, where the chain
    // gives undefined.
    const hasOpened = await nativeHost?.texting?.open(kind, app, tel).catch(() => false);
    if (hasOpened) {
      // Stored after the app has opened, so an app that fails is not remembered.
      if (remembers) setPreferredApp(kind, { kind: 'app', ...app });
      if (isCopied) {
        toast(translate('Number copied too, in case {app} opens without it', { app: app.name }));
      }
      close();
      return;
    }
    // Forgets the stored app only if it is the one that failed. Someone who tries another app from
    // the list keeps their earlier choice.
    const preferred = getPreferredApp(kind);
    if (preferred?.kind === 'app' && preferred.id === app.id) setPreferredApp(kind, null);
    toast(translate(KIND_WORDS[kind].couldNotOpen, { app: app.name }), 'error');
    open(asked, true);
  }
  // An effect event sees the newest state and functions, so the effect below can register once and
  // need not do it again at each draw.
  const take = useEffectEvent((kind: ContactKind, tel: string, label: string) => {
    const asked = { kind, tel, label };
    const preferred = getPreferredApp(kind);
    // Stored kinds and action ids share their names, so “whatsapp” finds its link. With nothing
    // stored, or with a phone app stored, no action matches.
    const action = phoneActions(kind, tel).find(({ id }) => id === preferred?.kind);
    // An outside link gets a tab of its own, which keeps this page open; the others go through
    // this page's address.
    if (action?.outside) window.open(action.href, '_blank', 'noopener,noreferrer');
    else if (action) location.assign(action.href);
    else if (preferred?.kind === 'app' && nativeHost?.texting) {
      // Nothing to remember, as the choice is stored already. Without a host that can open apps,
      // the sheet asks instead.
      void openApp(asked, { id: preferred.id, name: preferred.name }, false);
    } else open(asked);
  });
  // What `setContactChooser` returns becomes React's cleanup for this effect.
  useEffect(() => setContactChooser((...asked) => take(...asked)), []);

  if (!request) return null;
  const { kind, tel, label } = request;
  const words = KIND_WORDS[kind];
  // Kept above both views, so a tick survives going to the person's own apps and back.
  const forGood = { words, isForGood, setForGood };
  return (
    <Modal
      open
      lightly
      onDismiss={close}
      labelledBy={headingId}
      className={classes(style.sheet, isNativeApp() && style.phone)}
    >
      <Heading id={headingId} key={String(showsOwnApps)}>
        {showsOwnApps ? translate('Your own app') : translate(words.title, { value: label })}
      </Heading>
      {showsOwnApps ? (
        <OwnApps
          {...forGood}
          request={request}
          onOpen={(app) => void openApp(request, app, isForGood)}
          onBack={() => setShowsOwnApps(false)}
        />
      ) : (
        <WaysToReach
          {...forGood}
          {...{ kind, tel }}
          onClose={close}
          onOwnApps={nativeHost?.texting && (() => setShowsOwnApps(true))}
          onCopy={async () => {
            // The number is copied without its extension handling being repeated here: `telNumber`
            // turns the link into the text to copy. The sheet closes whether or not that worked,
            // and the toast tells which.
            const isCopied = await copy(telNumber(tel));
            if (isCopied) toast(translate('Number copied'));
            else toast(translate('The number could not be copied.'), 'error');
            close();
          }}
        />
      )}
    </Modal>
  );
}

/** Takes the focus, so that it is read out before the choices. */
function Heading({ id, children }: { id: string; children: string }) {
  // The caller gives the heading a key that changes with the view. It is then mounted anew, and
  // the focus moves to it on each switch, not just when the sheet opens.
  const ref = useRef<HTMLHeadingElement>(null);
  useEffect(() => ref.current?.focus(), []);
  return (
    <h2 ref={ref} id={id} tabIndex={-1}>
      {children}
    </h2>
  );
}

/**
 * Turns a refused write into false, so that callers can choose their message without catching
 * anything.
 */
const copy = (text: string): Promise<boolean> =>
  navigator.clipboard.writeText(text).then(
    () => true,
    () => false,
  );
