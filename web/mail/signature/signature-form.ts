/** What the person types about their signature, and what becomes of it. */
import type { PersonalSignature } from '#shared/records/signatures.ts';
import type { Signature } from '#shared/rules/signatures.ts';
import { DEFAULT_DISCLAIMER } from '#shared/vocabulary/signatures.ts';

export type SignatureForm = {
  name: string;
  title: string;
  phone: string;
  mobile: string;
  email: string;
  website: string;
  tagline: string;
  disclaimer: string;
  showLogo: boolean;
  hasNotice: boolean;
  madeWithHalvoQimo: boolean;
  /** Its words are samples, written without an AI engine. */
  sample: boolean;
};

/** `address`: of the mailbox beside which the person began. */
export function formFrom({ signature, suggested, logo }: PersonalSignature, address: string): SignatureForm {
  return {
    name: signature?.name ?? suggested.name ?? '',
    title: signature?.title ?? '',
    phone: signature?.phone ?? '',
    mobile: signature?.mobile ?? '',
    email: signature?.email ?? suggested.email ?? address,
    website: signature?.website ?? suggested.website ?? '',
    tagline: signature?.tagline ?? '',
    disclaimer: signature?.disclaimer ?? '',
    showLogo: signature?.showLogo ?? logo !== null,
    hasNotice: Boolean(signature?.disclaimer),
    madeWithHalvoQimo: signature?.madeWithHalvoQimo ?? false,
    sample: false,
  };
}

export const trimOrNull = (text: string) => text.trim() || null;

/** Whoever wants a notice and wrote none gets the usual one. */
export const noticeOf = ({ disclaimer }: SignatureForm): string => disclaimer.trim() || DEFAULT_DISCLAIMER;

export function signatureFrom(form: SignatureForm, hasLogo: boolean): Signature {
  return {
    name: form.name.trim(),
    title: trimOrNull(form.title),
    phone: trimOrNull(form.phone),
    mobile: trimOrNull(form.mobile),
    email: trimOrNull(form.email),
    website: trimOrNull(form.website),
    tagline: trimOrNull(form.tagline),
    disclaimer: form.hasNotice ? trimOrNull(form.disclaimer) : null,
    showLogo: form.showLogo && hasLogo,
    madeWithHalvoQimo: form.madeWithHalvoQimo,
  };
}
