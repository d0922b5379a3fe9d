/*
 * Turns the form into a short sample reply and shows it as a formatted email. The form goes
 * through `signatureFrom`, as it does for saving, so trimmed and blank fields look here as they
 * will be stored. The logo travels apart from the HTML, as a file that the viewer matches by its
 * id.
 */
import type { PersonalSignature } from '#shared/records/signatures.ts';
import { buildEmailSignature } from '#shared/texts/email-signature.ts';
import { PICTURE_MARKS } from '#shared/vocabulary/mail-html.ts';
import { appendSignature } from '#shared/vocabulary/signatures.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { MailHtmlView } from '../public/mail-view.tsx';
import { logoUrl } from './queries.ts';
import style from './signature-dialog.module.css';
import { type SignatureForm, signatureFrom } from './signature-form.ts';

/** The name by which the e-mail brings the logo along. */
const LOGO = 'logo';

/** A reply as customers will get it. */
export function SignaturePreview({ mine, form }: { mine: PersonalSignature; form: SignatureForm }) {
  const { logo, suggested } = mine;
  const signature = signatureFrom(form, logo !== null);
  // An empty name gets a placeholder for the preview alone; the form keeps it empty. An unticked
  // logo is passed as null.
  const { html } = appendSignature(
    [translate('Hello,'), translate('Thank you for your email. …')].join('\n\n'),
    buildEmailSignature(
      { ...signature, name: signature.name || translate('Your name') },
      { name: suggested.businessName },
      logo && signature.showLogo ? { ...logo, src: LOGO } : null,
    ),
  );
  // The logo's `src` becomes the mark by which the viewer finds a file, so its value must equal
  // the `id` in `files`. A string pattern replaces the first match only.
  return (
    <section className={style.preview} aria-label={translate('How it looks')}>
      <header>
        {translate('How it looks')}
        {form.madeWithHalvoQimo && (
          <Badge tone="lilac">
            {form.sample ? translate('Sample') : translate('Written with Halvo Qimo')}
          </Badge>
        )}
      </header>
      <MailHtmlView
        html={html.replace(`src="${LOGO}"`, `${PICTURE_MARKS.file}="${LOGO}"`)}
        files={logo ? [{ id: LOGO, viewable: true, scan: 'clean', address: logoUrl(logo) }] : []}
      />
    </section>
  );
}
