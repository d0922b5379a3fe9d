/**
 * Every control in every state, to look at while working: `npm run kit`. No part of the product.
 * The address may choose the look: `?theme=ink&textSize=larger&density=compact&motion=still&dir=rtl`.
 */
import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { QueryClientProvider } from '@tanstack/react-query';
import {
  Bookmark,
  ChevronDown,
  ChevronRight,
  Clock,
  Ellipsis,
  MailPlus,
  MessageSquareText,
  Mic,
  Paperclip,
  Pin,
  Reply,
  Search,
  SmilePlus,
  SquarePen,
  Trash2,
  Type,
  X,
} from 'lucide-react';
import { type ReactNode, type Ref, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { Me } from '#shared/records/me.ts';
import { THEMES } from '#shared/vocabulary/appearance.ts';
import { MessageFiles } from '#web/files/public/message-files.tsx';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { useDropArea } from '#web/files/public/sending/drop-area.ts';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import { useUploads } from '#web/files/public/sending/uploads.ts';
import { setProduct } from '#web/foundation/api.ts';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { WriteBox } from '#web/foundation/compose/write-box.tsx';
import { VoiceTextField } from '#web/foundation/dictation/voice-text-field.tsx';
import { dueTime } from '#web/foundation/format.ts';
import { setDeviceLook, startAppearance, useAppearance } from '#web/foundation/look/appearance.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { MeProvider } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { Button, type ButtonLook, IconButton } from '#web/foundation/ui/button.tsx';
import { CompanyElsewherePicker } from '#web/foundation/ui/companies-elsewhere.tsx';
import { ConfirmDialog, Drawer } from '#web/foundation/ui/dialogs.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { RadioChoices, Select, Switch, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { Loading, SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { Menu } from '#web/foundation/ui/menu.tsx';
import { DevBanner, ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { AuthCard, PageHead, Wordmark } from '#web/foundation/ui/page.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { ToastProvider, useToast } from '#web/foundation/ui/toasts.tsx';
import style from './page.module.css';

/**
 * Puts the parts into one grid. State lives in the parts themselves, so a press in one does not
 * draw the others again. Several of them call `useToast`, which is why the page is rendered inside
 * `ToastProvider` at the end. A new control goes into the part it belongs to, or into a new part
 * listed here.
 */
function KitPage() {
  return (
    <main className={style.page}>
      <PageHead
        eyebrow={<Wordmark small />}
        title="Every control, in every state"
        lead="Hover, press and tab through them."
        actions={
          <>
            <Looks />
            <Button icon={<SquarePen />}>Write</Button>
          </>
        }
      />
      <div className={style.grid}>
        <Buttons />
        <Fields />
        <Choices />
        <TabsAndBadges />
        <Menus />
        <Dialogs />
        <Notices />
        <Waiting />
        <Rows />
        <Writing />
        <Texts />
      </div>
    </main>
  );
}

/**
 * `ref` is an ordinary prop here, for a part that needs its own element; `Writing` uses it to take
 * dropped files.
 */
type PartProps = { title: string; wide?: boolean; ref?: Ref<HTMLElement>; children: ReactNode };

/**
 * The ref sits on the section itself, so a drop area covers the heading and the padding as well as
 * the controls. A part that is not wide hands `false` to `classes` in place of a class name.
 */
function Part({ title, wide = false, ref, children }: PartProps) {
  return (
    <section ref={ref} className={classes(panel.panel, panel.form, wide && style.wide)}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const Line = ({ children }: { children: ReactNode }) => <div className={style.line}>{children}</div>;

/**
 * Keeps no state of its own. The button's label and the tick both come from `useAppearance`, and a
 * press writes through `setDeviceLook`, so they cannot disagree about the theme in use.
 */
function Looks() {
  const { theme } = useAppearance();
  return (
    <Menu
      trigger={(attributes) => (
        <button type="button" className={controls.pick} {...attributes}>
          Theme <b>{theme}</b>
          <ChevronDown />
        </button>
      )}
      items={(close) =>
        THEMES.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="menuitemradio"
            aria-checked={id === theme}
            onClick={() => {
              // `followDevice: false` goes along with the theme, as it does for a theme taken from
              // the address, so that the choice made by hand counts. The item then closes the menu
              // through the `close` it was handed.
              setDeviceLook({ theme: id, followDevice: false });
              close();
            }}
          >
            {label}
          </button>
        ))
      }
    />
  );
}

/**
 * The variants come from the button's own type without `undefined`, so a misspelt one fails the
 * type check. A variant that is missing here does not, and has to be added by hand. The variant is
 * also the React key, since the label 'Delete' occurs twice.
 */
const variants: [NonNullable<ButtonLook['variant']>, string][] = [
  ['primary', 'Send email'],
  ['secondary', 'New ticket'],
  ['ghost', 'Cancel'],
  ['danger', 'Delete'],
  ['danger-solid', 'Delete'],
];

/**
 * Draws each variant at rest, busy and disabled: five variants give fifteen buttons, one line for
 * each variant. The lines after that hold what does not depend on the variant: sizes, icons, the
 * joined pair and the icon buttons, whose names come from `label` as they show no text.
 */
function Buttons() {
  return (
    <Part title="Buttons" wide>
      {variants.map(([variant, label]) => (
        <Line key={variant}>
          <Button variant={variant}>{label}</Button>
          <Button variant={variant} busy>
            {label}
          </Button>
          <Button variant={variant} disabled>
            {label}
          </Button>
        </Line>
      ))}
      <Line>
        <Button size="lg">Sign in</Button>
        <Button icon={<MailPlus />}>New email</Button>
        <Button size="sm" variant="secondary">
          Mark all read
        </Button>
        <span className={controls.pair}>
          <Button>Send email</Button>
          <Button aria-label="Schedule email" icon={<Clock />} />
        </span>
        <IconButton label="Add a reaction" icon={<SmilePlus />} />
        <IconButton label="Formatting" icon={<Type />} aria-pressed />
        <IconButton label="Dictate" icon={<Mic />} size="sm" />
        <IconButton label="Attach" icon={<Paperclip />} disabled />
      </Line>
      <Saving />
    </Part>
  );
}

/** Saving takes a second, during which neither button can be pressed. */
function Saving() {
  // Counts the saves and also decides the switch: at 0, 1 and 2 it is off, from the third save on
  // it stays on. Pressing it therefore does not flip it but saves once more.
  const [saved, setSaved] = useState(0);
  const [isSaving, setSaving] = useState(false);
  // Shared by the form, the second button and the switch, so that all three lock together,
  // whichever was used.
  const save = () => {
    setSaving(true);
    // Counted at the press and not when the second is over: after the first press the output reads
    // 'Saved: 1' while Save is still busy. The function form adds to the latest count, not to the
    // one of this render.
    setSaved((n) => n + 1);
    setTimeout(() => setSaving(false), 1000);
  };
  return (
    <form
      className={style.line}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, which sets
        // the count back to 0.
        event.preventDefault();
        save();
      }}
    >
      <TextField label="Nickname" />
      <Button type="submit" busy={isSaving}>
        Save
      </Button>
      <Button variant="secondary" disabled={isSaving} onClick={save}>
        Save a copy
      </Button>
      <Switch aria-label="Loud" checked={saved > 2} disabled={isSaving} onChange={save} />
      <output>{`Saved: ${saved}`}</output>
    </form>
  );
}

/**
 * These fields start from `defaultValue` and keep their own text, so they can be typed in without
 * any state here. The error under Address is a fixed prop: it stays when the address is corrected,
 * so that it can be looked at.
 */
function Fields() {
  return (
    <Part title="Fields">
      <div className={panel.two}>
        <TextField label="Mailbox name" defaultValue="Service" />
        <TextField label="Organization" defaultValue="Marlow & Finch" disabled />
        <TextField
          label="Phone"
          optional
          hint="Shown to your team only."
          placeholder="Mobile or desk number"
        />
        <TextField label="Address" defaultValue="service@marlowfinch" error="That is not an email address." />
      </div>
      <Select label="Waiting on">
        <option>The customer (Helen Ashworth)</option>
        <option>A supplier</option>
      </Select>
      <TextArea
        label="Steps"
        optional
        hint="One a line, up to 10."
        rows={2}
        defaultValue="Call the supplier"
      />
      <SpokenField />
    </Part>
  );
}

/**
 * A component apart because this field is controlled: each letter sets `wish` and draws this field
 * again, and not the other fields of the part.
 */
function SpokenField() {
  const [wish, setWish] = useState('');
  return (
    <VoiceTextField
      label="What should Halvo Qimo do?"
      hint="Type it or say it."
      rows={2}
      maxLength={800}
      value={wish}
      onChange={setWish}
    />
  );
}

/**
 * Shows the ways to choose one or several. The text size is kept in this part and marks the chosen
 * radio; it does not change the page, for which the address has `textSize`. The status buttons
 * have a fixed `aria-pressed`, so pressing them changes nothing, and choosing the company does
 * nothing either.
 */
function Choices() {
  const [size, setSize] = useState('normal');
  // What a second example company could share; name, product name and address are given where the
  // company is listed.
  const company = { product: 'crm', orgId: '1', phone: '', email: '', website: '', timezone: '' };
  return (
    <Part title="Choices">
      <RadioChoices
        legend="Text size"
        name="size"
        value={size}
        onChange={setSize}
        options={[
          { value: 'normal', label: 'Normal' },
          { value: 'large', label: 'Large', icon: <Type /> },
        ]}
      />
      <CompanyElsewherePicker
        companies={[
          {
            ...company,
            name: 'Marlow & Finch',
            productName: 'Halvo CRM',
            address: 'Mill Lane 2\nWestbridge',
          },
        ]}
        onChoose={() => {}}
      />
      <div className={controls.choices}>
        <label className={controls.choice}>
          <input type="checkbox" defaultChecked />
          <span>Mine</span>
        </label>
        <label className={controls.choice}>
          <input type="checkbox" />
          <span>
            Not given to anyone<small>New tickets start here</small>
          </span>
        </label>
      </div>
      <fieldset className={controls.segments} aria-label="Status">
        <button type="button" aria-pressed="true">
          Needs reply
        </button>
        <button type="button" aria-pressed="false">
          Waiting
        </button>
        <button type="button" aria-pressed="false">
          Done
        </button>
      </fieldset>
    </Part>
  );
}

/**
 * The type checks that these tones exist, not that the list is complete, so a new tone has to be
 * added here to be seen. A tone serves as key and as text, so it may stand here once.
 */
const tones: Tone[] = ['good', 'warn', 'bad', 'sky', 'mint', 'peach', 'lilac', 'lemon', 'rose'];

/**
 * One panel serves all tabs and changes its id with the choice: for 'reply' it is `panel-reply`,
 * labelled by `tab-reply`. The tabs drawn by `Tabs` must carry ids of that form, or the panel
 * loses its name for screen readers. The counts cover one digit, two digits, zero and none at all.
 */
function TabsAndBadges() {
  const [view, setView] = useState('reply');
  return (
    <Part title="Tabs, badges, avatars">
      <Tabs
        label="Show"
        value={view}
        onChange={setView}
        tabs={[
          { value: 'reply', label: 'Needs reply', count: 9 },
          { value: 'waiting', label: 'Waiting', count: 12 },
          { value: 'drafts', label: 'Drafts', count: 0 },
          { value: 'done', label: 'Done' },
        ]}
      />
      <div role="tabpanel" id={`panel-${view}`} aria-labelledby={`tab-${view}`} className={text.muted}>
        The panel of “{view}”
      </div>
      <Line>
        {tones.map((tone) => (
          <Badge key={tone} tone={tone}>
            {tone}
          </Badge>
        ))}
      </Line>
      <Line>
        <Badge tone="warn" dot>
          Needs reply
        </Badge>
        <Badge tone="rose" dot quiet>
          Boilers
        </Badge>
        <span className={controls.count}>4</span>
        <span className={controls.count}>99+</span>
        <i className={controls.unread} />
        <span className={controls.chip}>
          Café Linden
          <X />
        </span>
        <kbd>Ctrl K</kbd>
      </Line>
      <Line>
        <Avatar name="Helen Ashworth" />
        <Avatar name="Ben Marlow" size={36} />
        <Avatar name="Rosa Lindqvist" size={36} square />
        <Avatar name="Martin Grey" size={32} />
        <Avatar name="Tomas Reyes" size={26} />
        <Avatar name="Jo" size={20} />
      </Line>
    </Part>
  );
}

/**
 * The label tells the menus on the page apart: `filter(Boolean)` drops what was not given, so no
 * props give 'More actions', and `center` with `up` gives 'More actions, center, above'. The
 * trigger's attributes are spread last and win over a prop of the same name. The item for pinning
 * has `aria-disabled` in place of `disabled`, so it can still take the focus, and it has no
 * handler.
 */
function MoreActions({ align, up }: { align?: 'right' | 'left' | 'center'; up?: boolean }) {
  const toast = useToast();
  return (
    <Menu
      align={align}
      up={up}
      trigger={(attributes) => (
        <IconButton
          label={['More actions', align, up && 'above'].filter(Boolean).join(', ')}
          icon={<Ellipsis />}
          {...attributes}
        />
      )}
      items={(close) => (
        <>
          <p>Message</p>
          <button type="button" role="menuitem" aria-disabled="true">
            <Pin />
            Pin to the channel
          </button>
          <button
            type="button"
            role="menuitem"
            onClick={() => {
              // The toast belongs to the provider around the page, not to the menu, so it stays
              // when the menu closes.
              toast('Replied');
              close();
            }}
          >
            <Reply />
            Reply<small>R</small>
          </button>
          <button type="button" role="menuitem" onClick={close}>
            <MessageSquareText />
            Reply in thread
          </button>
          <button type="button" role="menuitem" onClick={close}>
            <Bookmark />
            Save for later
          </button>
          <hr />
          <button type="button" role="menuitem" data-danger onClick={close}>
            <Trash2 />
            Delete
          </button>
        </>
      )}
    />
  );
}

/**
 * The same menu three times, since what matters here is where it opens: by default, to the left,
 * and centred above its button.
 */
function Menus() {
  return (
    <Part title="Menu">
      <div className={style.tight}>
        <MoreActions />
        <MoreActions align="left" />
        <MoreActions align="center" up />
      </div>
    </Part>
  );
}

/**
 * A single state says which dialog is open, so two of them cannot open by accident. The exception
 * is wanted: 'discard' keeps the drawer open and lays a question over it.
 */
function Dialogs() {
  // `undefined` means that nothing is open. Closing the drawer leads from 'drawer' to 'discard';
  // there 'Leave' goes on to `undefined`, and cancelling goes back to 'drawer' with the fields
  // still in place. The Cancel button in the drawer's footer skips the question, and 'Send poll'
  // shows a toast without closing.
  const [open, setOpen] = useState<'confirm' | 'delete' | 'drawer' | 'wide' | 'discard'>();
  const toast = useToast();
  const close = () => setOpen(undefined);
  return (
    <Part title="Dialogs and toasts">
      <Line>
        <Button variant="secondary" onClick={() => setOpen('confirm')}>
          Confirm
        </Button>
        <Button variant="danger" onClick={() => setOpen('delete')}>
          Delete ticket
        </Button>
        <Button variant="secondary" onClick={() => setOpen('drawer')}>
          New poll
        </Button>
        <Button variant="secondary" onClick={() => setOpen('wide')}>
          Wide drawer
        </Button>
      </Line>
      <Line>
        <Button variant="secondary" onClick={() => toast('Ticket restored')}>
          Toast
        </Button>
        <Button variant="secondary" onClick={() => toast('That did not work. Try again.', 'error')}>
          Error toast
        </Button>
        <Button
          variant="secondary"
          onClick={() =>
            toast('Sending to helen.ashworth@mail.example in 9 s', 'ok', {
              label: 'Undo',
              // The action raises a second toast, so one can see how two of them follow each
              // other. The seconds in the first are plain text and do not count down.
              onClick: () => toast('Not sent'),
            })
          }
        >
          Toast with an action
        </Button>
      </Line>
      <ConfirmDialog
        open={open === 'confirm'}
        title="Close this conversation?"
        text="It opens again when the customer writes."
        confirmLabel="Close conversation"
        onConfirm={close}
        onCancel={close}
      />
      <ConfirmDialog
        open={open === 'delete'}
        danger
        title="Delete ticket #1042?"
        text="It leaves the inbox and goes to Deleted. Anyone on the team can restore it there for 30 days; after that its emails, files and History are erased for good."
        confirmLabel="Delete"
        onConfirm={close}
        onCancel={close}
      />
      <Drawer
        open={open === 'drawer' || open === 'discard'}
        title="New poll"
        onClose={() => setOpen('discard')}
        footer={
          <>
            <Button onClick={() => toast('Poll sent')}>Send poll</Button>
            <Button variant="ghost" onClick={close}>
              Cancel
            </Button>
          </>
        }
      >
        <TextField label="Question" placeholder="Where shall we have the team lunch?" autoFocus />
        <TextField label="Answer 1" defaultValue="Café Linden" />
        <Line>
          <MoreActions />
        </Line>
        <ConfirmDialog
          open={open === 'discard'}
          title="Leave this poll?"
          text="What you wrote is lost."
          confirmLabel="Leave"
          danger
          onConfirm={close}
          onCancel={() => setOpen('drawer')}
        />
      </Drawer>
      <Drawer open={open === 'wide'} wide title="Wide drawer" onClose={close}>
        <p>720 px, or the whole window.</p>
      </Drawer>
    </Part>
  );
}

/**
 * The link in the third notice leads to the section with the id `rows`, drawn by `Rows`, so that
 * id has to stay.
 */
function Notices() {
  // Empty at first: `ErrorNotice` is drawn all the same and gets `undefined` until 'Fail' is
  // pressed. Each press makes a new error object, so the state changes even though the words are
  // the same. Nothing here clears it again.
  const [error, setError] = useState<Error>();
  return (
    <Part title="Notices">
      <Notice kind="ok">The mailbox is connected.</Notice>
      <Notice kind="warn">Check the numbers: they may differ in the translation.</Notice>
      <Notice kind="info">
        3 tickets are not given to anyone yet. <a href="#rows">Show them</a>
      </Notice>
      <ErrorNotice error={error} />
      <Line>
        <Button
          variant="secondary"
          onClick={() => setError(new UserError('The customer’s mail server refused it.'))}
        >
          Fail
        </Button>
      </Line>
      <DevBanner />
    </Part>
  );
}

/**
 * Nothing is being loaded. The placeholders are drawn without a condition, so they stay for as
 * long as one looks at them.
 */
function Waiting() {
  return (
    <Part title="Empty and loading">
      <EmptyState
        tint="mint"
        title="All caught up"
        text="No email is waiting for an answer."
        action={<Button variant="secondary">Open Done</Button>}
      />
      <SkeletonRows rows={3} />
      <Loading />
    </Part>
  );
}

/**
 * Sample for `ChatText`, with cases that are easy to get wrong: a phone number with an extension
 * inside bold text, links followed directly by a comma or a full stop, a table row with two cells
 * under three headings, marks within a quote and within a table. Line breaks and empty lines
 * belong to the sample, as they part its blocks. The backticks are escaped because the text is
 * itself a template literal.
 */
const message = `@Ben Marlow the customer is at **(415) 555-2671 x 12** or helen@mail.example.
Photos: www.marlowfinch.example/jobs, and https://marlowfinch.example/boilers.

| Part | Fits | Price |
|------|:----:|------:|
| \`1/2"\` valve | yes | 12 |
| Expansion vessel | ~no~ |

> Is it *really* leaking?
> _Yes, since Monday._

1. Close the valve
2. Call me

\`\`\`
pressure = 1.5
\`\`\``;

/**
 * The name doubles as the id, so 'Ben Marlow' has the `membershipId` 'Ben Marlow'. Two colleagues
 * of the same name would share an id.
 */
const colleagues = ['Ben Marlow', 'Priya Nair', 'Bella Ortiz'].map((name) => ({ membershipId: name, name }));

/**
 * Joins a text box, attachments and the dialog for sending later, as a real composer would.
 * Button, paste and drop all feed the one `uploads` object; the tray reads the same object, and
 * `MessageFiles` shows those in `uploads.ready` below the box.
 */
function Writing() {
  const toast = useToast();
  // Hides the sample text of the same name within this function. The box starts empty, while
  // `Texts` goes on showing the sample.
  const [message, setMessage] = useState('');
  const [isLater, setIsLater] = useState(false);
  // Empty during the first render, as the section does not exist yet. That is why `useDropArea` is
  // handed the ref and not an element; `Part` then fills it.
  const place = useRef<HTMLElement>(null);
  const uploads = useUploads();
  useDropArea(place, 'Drop to attach to your message', uploads.add);
  return (
    <Part title="Writing" ref={place}>
      <WriteBox
        label="Details"
        optional
        hint="Type @ to name a colleague."
        rows={3}
        maxLength={500}
        value={message}
        onChange={setMessage}
        people={colleagues}
        uploads={{
          button: <AttachButton uploads={uploads} size="sm" />,
          tray: <UploadTray uploads={uploads} email={{}} />,
          onPaste: pasteFilesHandler(uploads.add),
          add: uploads.add,
        }}
        tools={<IconButton size="sm" label="Dictate a message" icon={<Mic />} />}
      />
      <MessageFiles files={uploads.ready} />
      <Line>
        <Button variant="secondary" icon={<Clock />} onClick={() => setIsLater(true)}>
          Send later
        </Button>
      </Line>
      <SendLaterDialog
        open={isLater}
        text={message}
        onClose={() => setIsLater(false)}
        onChoose={(sendAt) => {
          // Nothing is sent: the dialog closes, the chosen time appears in a toast, and the text
          // stays in the box.
          setIsLater(false);
          toast(`Scheduled for ${dueTime(sendAt)}`);
        }}
      />
    </Part>
  );
}

/**
 * Reads the sample defined above. The name listed as a mention is the one that follows the @
 * there; change both together.
 */
function Texts() {
  return (
    <Part title="Chat text" wide>
      <ChatText text={message} mentions={[{ name: 'Ben Marlow' }]} />
    </Part>
  );
}

const people = ['Helen Ashworth', 'David Okafor', 'Rosa Lindqvist'];

/**
 * Builds its section itself, as it needs a head with a search field and edge-to-edge rows where
 * `Part` would put a form. The rows link to the section's own id, so a press stays on this page.
 * The search field takes text, but the list is fixed.
 */
function Rows() {
  return (
    <section className={panel.panel} id="rows">
      <header className={panel.head}>
        <h2>List rows</h2>
        <label className={controls.search}>
          <Search />
          <input aria-label="Search people" placeholder="Search" />
        </label>
      </header>
      <div className={panel.rows}>
        {people.map((name) => (
          <a key={name} href="#rows" className={panel.row}>
            <Avatar name={name} size={36} />
            <span className={panel.text}>
              <b className={text.clip}>{name}</b>
              <small className={text.clip}>No hot water since this morning</small>
            </span>
            <time>14 min ago</time>
            <ChevronRight className="icon-flip" />
          </a>
        ))}
        <label className={panel.row}>
          <span className={panel.text}>
            Ask before deleting
            <small>Deleted tickets stay in the mailbox otherwise.</small>
          </span>
          <Switch defaultChecked />
        </label>
      </div>
    </section>
  );
}

/**
 * Read once as the page loads, so another look or page by way of the address takes a reload. This
 * and the next lines run before the first render, which then starts with the product name and the
 * look in place.
 */
const asked = new URLSearchParams(location.search);
setProduct('Halvo Varno', 'Varno');
startAppearance();
// The look is taken from the address if it names a theme; `textSize` or `density` alone is passed
// over. All parameters go along as strings: `?theme=ink&dir=rtl` gives `followDevice: false`,
// `theme: 'ink'` and `dir: 'rtl'`.
if (asked.has('theme')) setDeviceLook({ followDevice: false, ...Object.fromEntries(asked) });
// Set on the root element, so the whole page turns around. It does not depend on a theme being
// named.
document.documentElement.dir = asked.get('dir') ?? 'ltr';

const element = document.getElementById('root');
// Without an element of that id nothing is drawn, and no error is thrown.
if (element) {
  // The controls expect these providers around them. `me` is an empty object passed off as a
  // person, so a control that reads a field of it gets `undefined`; one that needs more has to be
  // given it here. `?page=sign-in` draws the sign-in card in place of the controls, as that card
  // is meant to have a page to itself.
  createRoot(element).render(
    <QueryClientProvider client={appQueryCache}>
      <MeProvider me={{} as Me} refresh={async () => {}}>
        <ToastProvider>
          {asked.get('page') === 'sign-in' ? (
            <AuthCard title="Welcome to Halvo Varno">
              <p>Team chat and your shared inbox. Sign in with your Halvo Account.</p>
              <Button size="lg" block>
                Sign in
              </Button>
            </AuthCard>
          ) : (
            <KitPage />
          )}
        </ToastProvider>
      </MeProvider>
    </QueryClientProvider>,
  );
}
