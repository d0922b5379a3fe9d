/** What the demo company's tickets are made of. */
import { escapeHtml, linesToHtml } from '#shared/vocabulary/signatures.ts';
import type { AfterSending, Priority, TicketStatus } from '#shared/vocabulary/tickets.ts';
import type { NewMessage } from '../messages/messages.ts';
import type { NewTicket } from '../ticket/open-ticket.ts';

/** `customer`, someone of the team by their first name, or anybody else as `Name <address>`. */
type Writer = string;

export type Letter = readonly [
  who: Writer,
  at: string,
  text: string,
  more?: Partial<
    Pick<NewMessage, 'html' | 'cc' | 'delivery' | 'deliveryError' | 'sentOutside' | 'autoReply'>
  > & {
    /** Names of files, see `demo-files.ts`. */
    files?: readonly string[];
    /** Who reacted to it. */
    reactions?: Readonly<Record<string, string>>;
  },
];

export type DemoTicket = {
  subject: string;
  /** `Name <address>`; without one it is an internal ticket or a live chat. */
  customer?: string;
  client?: string;
  /** Their mailbox's name, Service unless told otherwise. */
  mailbox?: 'Accounts';
  with?: string;
  category?: string;
  priority?: Priority;
  status?: TicketStatus;
  automatic?: true;
  /** What only a chat on the website has. */
  chat?: Partial<NewTicket>;
  waitingOn?: 'customer' | 'client' | { member: string };
  snoozedUntil?: string;
  deleted?: { by: string; at: string };
  draft?: {
    by: 'Halvo Qimo' | (string & {});
    text: string;
    checks?: readonly string[];
    noReply?: true;
  };
  /** A reply that waits for its time. */
  hold?: { by: string; sendAt: string; text: string; then: AfterSending };
  /** When it was opened, if not with the first letter. */
  at?: string;
  letters: readonly Letter[];
};

/** A reply as web mail writes it, with the earlier message below. */
export function quoting(text: string, earlier: { who: string; when: string; text: string }): string {
  return `<div dir="ltr">${linesToHtml(text)}</div><br>
<div class="gmail_quote"><div class="gmail_attr">On ${earlier.when}, ${escapeHtml(earlier.who)} wrote:<br></div>
<blockquote class="gmail_quote" style="margin:0 0 0 .8ex;border-left:1px solid #ccc;padding-left:1ex">${linesToHtml(earlier.text)}</blockquote></div>`;
}

/** A letter as companies send them to many: laid out with tables, and with pictures that tell who looked. */
export function newsletter(mail: {
  from: string;
  colour: string;
  title: string;
  intro: string;
  items: readonly (readonly [heading: string, text: string])[];
  button: string;
}): string {
  const { from, colour, title, intro, items, button } = mail;
  const picture = (name: string, size: string) =>
    `<img alt="${name}" ${size} data-remote-src="https://pictures.example/${encodeURIComponent(from)}/${name}.png">`;
  const item = ([heading, text]: readonly [string, string]) =>
    `<tr><td width="96" style="padding:12px">${picture(heading, 'width="72" height="72"')}</td>
<td style="padding:12px"><b style="color:${colour}">${heading}</b><br>${text}</td></tr>`;
  return `<style>.title{font-family:Georgia,serif;font-size:26px;line-height:1.2}@media (prefers-color-scheme:dark){.page{background:#111}}</style>
<table class="page" width="100%" cellpadding="0" cellspacing="0" style="background:#f4f2ee"><tr><td align="center" style="padding:24px">
<table width="600" cellpadding="0" cellspacing="0" style="background:#fff;border-radius:12px">
<tr><td colspan="2" style="background:${colour};color:#fff;padding:20px 28px"><span style="font-size:15px;letter-spacing:1px">${escapeHtml(from.toUpperCase())}</span></td></tr>
<tr><td colspan="2" style="padding:28px"><div class="title">${title}</div><p>${intro}</p></td></tr>
${items.map(item).join('\n')}
<tr><td colspan="2" align="center" style="padding:28px"><a href="https://www.example.com/read" style="background:${colour};color:#fff;padding:12px 22px;border-radius:8px;text-decoration:none">${button}</a></td></tr>
<tr><td colspan="2" style="padding:16px 28px;color:#888;font-size:12px">You get this because you are a customer of ${escapeHtml(from)}. <a href="https://www.example.com/leave">Unsubscribe</a>${picture('seen', 'width="1" height="1"')}</td></tr>
</table></td></tr></table>`;
}
