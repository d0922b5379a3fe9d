/** Microsoft's own way to send: the whole e-mail in one request, which goes to the mail server behind the stand-in. */
import { createTransport } from 'nodemailer';
import { settings } from '#server/core/settings.ts';
import { grantOf } from './grants.ts';

export async function takeGraphMail(request: Request): Promise<Response> {
  const grant = grantOf(request);
  if (!grant) return new Response(null, { status: 401 });
  // latin1 makes one character of each byte, so the text can be searched and cut, then turned back
  // into the same bytes.
  const source = Buffer.from(await request.text(), 'base64').toString('latin1');
  const { smtp } = settings.standInMail;
  const [host = '', port] = smtp.split(':');
  const transport = createTransport({ host, port: Number(port), secure: false, ignoreTLS: true });
  // Joins folded header lines, so that a long list of recipients is one line for the search below.
  // Stopping at the blank line keeps addresses in the body out.
  const head = source.slice(0, source.indexOf('\r\n\r\n')).replaceAll(/\r\n[ \t]+/g, ' ');
  const to = [...head.matchAll(/^(?:to|cc|bcc): (.*)$/gim)].flatMap(([, list = '']) =>
    [...list.matchAll(/[^\s<>,;]+@[^\s<>,;]+/g)].map(([address]) => address),
  );
  // Bcc goes only after its addresses are in the envelope: they get the mail, but nobody reads
  // them in it.
  const raw = Buffer.from(source.replace(/^bcc: .*(?:\r\n[ \t].*)*\r\n/im, ''), 'latin1');
  await transport.sendMail({ envelope: { from: grant.account, to }, raw });
  return new Response(null, { status: 202 });
}
