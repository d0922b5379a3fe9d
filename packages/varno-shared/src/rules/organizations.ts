import { z } from 'zod';
import { INVITABLE_ROLES, isTimeZone, ORGANIZATION_LIMITS } from '../vocabulary/organizations.ts';
import { inEnglish } from '../words.ts';
import { attempt, emailAddress, optionalText, trimmedText } from './form.ts';

const name = trimmedText(0, ORGANIZATION_LIMITS.name).refine(Boolean, inEnglish('Enter a name'));

/** Digits and what people write between them, with an extension such as "ext. 12" at the end. */
const phone = trimmedText(0, ORGANIZATION_LIMITS.phone)
  .regex(/^[0-9+().\-\s]*(?:(?:ext\.?|x)\s*\d+)?$/i, inEnglish('Enter a phone number'))
  .transform((typed) => typed || null);

const email = z.string().transform((typed, context) => {
  if (!typed) return null;
  const address = emailAddress.safeParse(typed);
  if (address.success) return address.data;
  context.addIssue(inEnglish('Enter an email address'));
  return z.NEVER;
});

const website = trimmedText(0, ORGANIZATION_LIMITS.website).transform((typed, context) => {
  if (!typed) return null;
  const url = URL.parse(/^[a-z][a-z\d+.-]*:/i.test(typed) ? typed : `https://${typed}`);
  if (url && /^https?:$/.test(url.protocol) && url.hostname.includes('.')) {
    return url.search || url.hash ? url.href : url.href.replace(/\/$/, '');
  }
  context.addIssue(inEnglish('Enter a web address, like example.com'));
  return z.NEVER;
});

const timezone = trimmedText(1, 64).refine(isTimeZone, inEnglish('Choose a time zone'));

export const organizationRule = z
  .object({
    name,
    timezone,
    address: optionalText(ORGANIZATION_LIMITS.address),
    phone: phone.nullable(),
    email: email.nullable(),
    website: website.nullable(),
  })
  .partial();
export type OrganizationChange = z.output<typeof organizationRule>;

/** POST /organizations */
export const newOrganizationRule = z.object({
  name,
  timezone,
  /** Of a company in another app. Nobody can correct them in the form, so what breaks our rules is left out. */
  details: z
    .object({
      address: optionalText(ORGANIZATION_LIMITS.address).catch(null),
      phone: phone.nullable().catch(null),
      email: email.nullable().catch(null),
      website: website.nullable().catch(null),
    })
    .partial()
    .optional(),
  ...attempt,
});
export type NewOrganization = z.output<typeof newOrganizationRule>;

/** The name, typed again by the person who deletes it. */
export const deleteOrganizationRule = z.object({ confirmName: trimmedText(1, ORGANIZATION_LIMITS.name) });

export const inviteMemberRule = z.object({ email: emailAddress, role: z.enum(INVITABLE_ROLES) });
export type MemberInvitation = z.output<typeof inviteMemberRule>;
