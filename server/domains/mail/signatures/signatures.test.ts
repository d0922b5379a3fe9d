/*
 * Follows a signature from being saved to the e-mail that a mail server receives. The steps build
 * on each other: the logo has to be accepted before Ben's signature can show it, and the mailbox
 * has to be connected to the test's SMTP server before he sends. The HTTP routes, the stored rows
 * and the finished message are thus checked together.
 */
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import type { BusinessLogo, PersonalSignature } from '#shared/records/signatures.ts';
import { openSmtpServer } from '../public/smtp-testing.ts';
import { makeMailbox } from '../public/testing.ts';

const server = openTestServer();
const smtp = await openSmtpServer();
afterAll(() => smtp.close());

const picture = (width: number, height: number, format: 'png' | 'gif' = 'png') =>
  sharp({ create: { width, height, channels: 3, background: 'red' } })
    .toFormat(format)
    .toBuffer();

test('a person’s signature ends their e-mails, with the company’s logo in it', async () => {
  const organizationId = server.organization('Office');
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben');
  // Sends the bytes as they are, and gives back the status along with the body, so that refusals
  // can be checked as well as the accepted logo.
  const upload = async (who: typeof ann, body: Buffer) => {
    const headers = { authorization: `Bearer ${who.token}`, 'x-ketto-request': '1' };
    const answer = await server.fetch('/api/v1/organization/logo', {
      method: 'PUT',
      headers,
      body: new Uint8Array(body),
    });
    return { status: answer.status, body: (await answer.json()) as BusinessLogo };
  };
  // Ben joins without a role being named and lacks `varno.manage`, so he is refused before his
  // picture matters.
  expect((await upload(ben, await picture(10, 10))).status).toBe(403);
  // Too wide a picture is refused, not scaled down. This one, the GIF and the SVG all end in the
  // same 422, for which `smallPicture` has to return nothing.
  expect((await upload(ann, await picture(500, 10))).status).toBe(422);
  expect((await upload(ann, await picture(10, 10, 'gif'))).status).toBe(422);
  expect((await upload(ann, Buffer.from('<svg onload="alert(1)">'))).status).toBe(422);
  expect((await upload(ann, await picture(240, 60))).body).toMatchObject({ width: 240, height: 60 });

  await ben.ask('PUT', '/me/signature', { name: 'Ben', title: 'Plumber', showLogo: true });
  const { body: mine } = await ben.ask<PersonalSignature>('GET', '/me/signature');
  expect(mine).toMatchObject({ signature: { title: 'Plumber' }, logo: { width: 240 }, canChangeLogo: false });

  const mailboxId = makeMailbox(organizationId);
  smtp.connect(mailboxId);
  const email = { mailboxId, to: ['helen@mail.example'], subject: 'Hi', text: 'Hi', clientKey: 'the first' };
  // This only puts the e-mail on hold. It leaves with the request below, and the mails are read
  // right after that without waiting, so its answer may come only once the e-mail is delivered.
  const { body } = await ben.ask<{ held: { holdId: string } }>('POST', '/emails', email);
  await ben.ask('POST', `/emails/holds/${body.held.holdId}/send`);
  const [mail] = smtp.mails;
  // The company's name is not among the fields that Ben saved; it comes from the organization.
  expect(mail?.text).toContain('--\nBen\nPlumber, Office');
  // `related` means that the picture belongs to the HTML, which shows it by its `cid`, and is no
  // file of its own.
  expect(mail?.attachments).toMatchObject([{ contentType: 'image/png', related: true }]);
  // The reader has put the attached picture in its place.
  expect(mail?.html).toContain('<img src="data:image/png;base64,');
});
