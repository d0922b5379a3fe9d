/** A person's own signature as it ends their e-mails, in both forms. */
import type { Signature } from '../rules/signatures.ts';
import {
  escapeHtml,
  linesToHtml,
  type MailBody,
  phoneLink,
  shownWebsite,
  websiteLink,
} from '../vocabulary/signatures.ts';
import { inEnglish } from '../words.ts';

type SignatureWords = Pick<
  Signature,
  'name' | 'title' | 'phone' | 'mobile' | 'email' | 'website' | 'tagline' | 'disclaimer'
>;

/** Pictures in signatures are at most so wide, in pixels. */
const SHOWN_LOGO_WIDTH = 120;

/** A person's own signature as customers get it. `src` is where their mail app, or the preview, finds the logo. */
export function buildEmailSignature(
  signature: SignatureWords,
  business: { name: string },
  logo: { src: string; width: number; height: number } | null,
): MailBody {
  const { name, title, tagline, disclaimer } = signature;
  // A name of nothing but spaces becomes empty here, so it drops out of the role and the picture's
  // alt text falls back to "Logo".
  const businessName = business.name.trim();
  // "Engineer" and "Office" give "Engineer, Office". If one is missing the comma goes too, and if
  // both are, the role is empty and its line is left out of both forms.
  const role = [title, businessName].filter(Boolean).join(inEnglish(', '));
  const contacts = contactLines(signature);
  const lines = [name, role, tagline, ...contacts.map(({ label, shown }) => `${label}: ${shown}`)];
  const words = lines.filter(Boolean).join('\n');
  // The logo's cell comes first, then the words. Without a logo its null is filtered out, so the
  // length is 1 or 2, and the disclaimer's colspan below relies on that.
  const cells = [
    logo &&
      `<td style="vertical-align:top;padding-right:14px;${logoWidth(logo)}">${logoPicture(logo, businessName)}</td>`,
    `<td style="vertical-align:top;${FONT}">${[
      `<div style="${FONT};font-size:15px;font-weight:bold">${escapeHtml(name)}</div>`,
      role && `<div style="${FONT};font-size:13px;color:#3d444d">${escapeHtml(role)}</div>`,
      tagline &&
        `<div style="${FONT};font-size:13px;font-style:italic;color:#57606a;margin-top:2px">${escapeHtml(tagline)}</div>`,
      contacts.length > 0 &&
        `<div style="${FONT};font-size:13px;line-height:1.5;color:#3d444d;margin-top:6px">${contacts.map(contactHtml).join('<br>')}</div>`,
    ]
      .filter(Boolean)
      .join('')}</td>`,
  ].filter(Boolean);
  // Without a disclaimer this is null or empty, and the `|| ''` below keeps the word "null" out of
  // the HTML.
  const notice =
    disclaimer &&
    `<tr><td colspan="${cells.length}" style="padding-top:10px"><div style="${FONT};font-size:11px;line-height:1.4;color:#6e7781;max-width:560px;border-top:1px solid #d8dee4;padding-top:8px">${linesToHtml(disclaimer)}</div></td></tr>`;
  return {
    text: disclaimer ? `${words}\n\n${disclaimer}` : words,
    html: `<table cellpadding="0" cellspacing="0" border="0" style="border-collapse:collapse;color:#1f2328;${FONT}"><tr>${cells.join('')}</tr>${notice || ''}</table>`,
  };
}

/**
 * The functions read this only when they are called, after the module has loaded, so it may stand
 * below them.
 */
const FONT = 'font-family:Arial,Helvetica,sans-serif';

type ContactLine = { label: string; shown: string; href: string };

/** In English, like everything that customers get and nobody wrote. */
function contactLines({ phone, mobile, email, website }: SignatureWords): ContactLine[] {
  // This order holds in both forms. An empty string counts as missing, just like null. Numbers are
  // shown as they were typed, while phoneLink makes the address to dial.
  const lines: (ContactLine | null)[] = [
    phone ? { label: inEnglish('Phone'), shown: phone, href: phoneLink(phone) } : null,
    mobile ? { label: inEnglish('Mobile'), shown: mobile, href: phoneLink(mobile) } : null,
    email ? { label: inEnglish('Email'), shown: email, href: `mailto:${email}` } : null,
    website ? { label: inEnglish('Web'), shown: shownWebsite(website), href: websiteLink(website) } : null,
  ];
  return lines.filter((line) => line !== null);
}

/**
 * The label is one of the fixed words above and goes in as it is; the other two come from the
 * person and are escaped.
 */
const contactHtml = ({ label, shown, href }: ContactLine) =>
  `<span style="color:#6e7781">${label}:</span> <a href="${escapeHtml(href)}" style="color:#0b57d0;text-decoration:none">${escapeHtml(shown)}</a>`;

type Logo = { src: string; width: number; height: number };

/**
 * Makes a logo smaller but never larger: 480 by 120 becomes 120 by 30, and 80 by 40 stays. A flat
 * one of 1000 by 2 would round to a height of 0, so each side is at least 1. A width of 0 is
 * divided as 1.
 */
const shownSize = ({ width, height }: Logo) => {
  const shown = Math.max(1, Math.min(SHOWN_LOGO_WIDTH, width));
  return { width: shown, height: Math.max(1, Math.round((height * shown) / Math.max(1, width))) };
};

const logoWidth = (logo: Logo) => `width:${shownSize(logo).width}px`;

/**
 * The size stands in the attributes and in the style, both from shownSize, so the picture and the
 * cell around it agree.
 */
function logoPicture(logo: Logo, businessName: string): string {
  const { width, height } = shownSize(logo);
  return `<img src="${escapeHtml(logo.src)}" alt="${escapeHtml(businessName || 'Logo')}" width="${width}" height="${height}" style="display:block;border:0;width:${width}px;height:${height}px">`;
}
