import type { Signature } from '../rules/signatures.ts';

/** The organization's logo. `v` changes with the picture. */
export type BusinessLogo = { v: string; width: number; height: number };

/** GET and PUT /me/signature */
export type PersonalSignature = {
  /** Null: the mailbox's own signature ends the person's e-mails. */
  signature: Signature | null;
  /** What a new one may start from. */
  suggested: { name?: string; email?: string; website?: string; phone?: string; businessName: string };
  logo: BusinessLogo | null;
  canChangeLogo: boolean;
};
